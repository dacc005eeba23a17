import type { BrowserWindow } from "#desktop";
import type { FileSelection } from "../../../shared/bridge";
import { notInThisVersion } from "../../frame/not-in-this-version";

export async function selectSongAudioInput(_window: BrowserWindow): Promise<FileSelection | null> {
  throw notInThisVersion("Making songs");
}
