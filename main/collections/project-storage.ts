import type { BrowserWindow } from "#desktop";
import type { FileSelection } from "../../shared/bridge";
import { notInThisVersion } from "../frame/not-in-this-version";

// This version has no Projects: no folder to repair, no cover image to choose or forget.

export async function reconcileTolmiraProjectStorage(): Promise<void> {}

export async function selectProjectImage(_window: BrowserWindow): Promise<FileSelection | null> {
  throw notInThisVersion("Choosing a Project image");
}

export function clearProjectImageSelections(): void {}
