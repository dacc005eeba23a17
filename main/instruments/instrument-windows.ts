import type { BrowserWindow } from "#desktop";
import type { FileSelection } from "../../shared/bridge";
import type { InstrumentId } from "../../shared/instruments";
import { notInThisVersion } from "../frame/not-in-this-version";

// This version opens no instrument window, so none has anything to ask for, save or forget.

export interface OpenInstrumentWindow {
  title: string;
  /** Completes when the page has saved its pending changes. */
  flush(): Promise<void>;
}

export function openInstrumentWindows(): OpenInstrumentWindow[] {
  return [];
}

/** Drops the windows' registry and the files that were chosen in them. */
export function forgetInstrumentWindows(): void {}

export const openInstrumentWindow: (id: InstrumentId) => Promise<void> = refuse;

export const showModelsPage: () => Promise<void> = refuse;

export const selectInstrumentAudioPrompt: (
  window: BrowserWindow,
  id: InstrumentId,
  sessionId: unknown,
  promptId?: unknown,
) => Promise<FileSelection | null> = refuse;

export const selectVorelPrefillAudio: (
  window: BrowserWindow,
  sessionId: unknown,
) => Promise<FileSelection | null> = refuse;

async function refuse(): Promise<never> {
  throw notInThisVersion("Playing live instruments");
}
