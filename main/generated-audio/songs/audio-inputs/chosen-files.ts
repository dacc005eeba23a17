import { closeSync, fstatSync, openSync } from "node:fs";
import type { BrowserWindow } from "#desktop";
import type { FileSelection } from "../../../../shared/bridge";
import { fileIdentity, sameIdentity } from "../../../../shared/file-identity";
import {
  audioFileRules,
  chooseFile,
  isSelectionToken,
  OneUseTokens,
  revalidateSelectedFile,
  type SelectedFile,
  validateSelectedFile,
} from "../../../frame/file-selections";
import type { GeneratedArtifactFile } from "../../../inference/artifacts/job-audio";
import { READ_WITHOUT_FOLLOWING } from "../../../storage/file-streams";
import { invalidAudioInput, SongAudioInputError } from "./input-errors";
import { parseDisplayName } from "./song-audio-inputs";

// A chosen file goes to the page, which can decode it, and comes back as a WAV. A selection token
// buys the file's bytes and an import ticket; the ticket buys one upload under the file's name.

const SOURCE_EXTENSIONS = ["wav", "wave", "mp3", "flac", "m4a", "aac"];
const RULES = audioFileRules("Song audio input selection", invalidAudioInput);

const selections = new OneUseTokens<SelectedFile>(60_000);
const importTickets = new OneUseTokens<string>(600_000);

export async function selectSongAudioInput(window: BrowserWindow): Promise<FileSelection | null> {
  const path = await chooseFile(window, "Choose Song Audio Input", {
    name: "Audio",
    extensions: SOURCE_EXTENSIONS,
  });
  try {
    return path === null ? null : issueSongAudioInputSelection(path);
  } catch (error) {
    // Only a message crosses the bridge, and the page knows a refusal by the error's name.
    throw error instanceof SongAudioInputError ? new Error(String(error)) : error;
  }
}

export function issueSongAudioInputSelection(path: string, now?: number): FileSelection {
  const file = validateSelectedFile(path, RULES);
  return { selectionToken: selections.issue(file, now), displayName: file.displayName };
}

/** Uses the selection up, whatever follows. The caller owns the descriptor. */
export function openSongAudioInputSelection(token: unknown) {
  const chosen = consume(selections, token, {
    field: "selectionToken",
    noun: "selection",
    code: "selection",
  });
  const selected = revalidateSelectedFile(chosen, RULES);
  const displayName = parseDisplayName(selected.displayName);
  return { file: openSelectedSourceFile(selected), importToken: importTickets.issue(displayName) };
}

/** Answers the name under which the upload is stored. */
export function consumeSongAudioImportTicket(token: unknown) {
  return consume(importTickets, token, {
    field: "importToken",
    noun: "import ticket",
    code: "import",
  });
}

function consume<Entry>(
  tokens: OneUseTokens<Entry>,
  token: unknown,
  { field, noun, code }: Record<"field" | "noun" | "code", string>,
) {
  if (!isSelectionToken(token)) throw invalidAudioInput(`${field} is invalid`);
  const taken = tokens.take(token);
  if (!taken) {
    const message = `Song audio input ${noun} was not found or was already used`;
    throw new SongAudioInputError(404, message, `song_audio_input_${code}_not_found`);
  }
  if (taken.expired) {
    throw new SongAudioInputError(
      410,
      `Song audio input ${noun} expired`,
      `song_audio_input_${code}_expired`,
    );
  }
  return taken.entry;
}

/** The path may have been swapped since it was inspected, so the open file is checked once more. */
function openSelectedSourceFile({ absolutePath, identity }: SelectedFile): GeneratedArtifactFile {
  let fd: number;
  try {
    fd = openSync(absolutePath, READ_WITHOUT_FOLLOWING);
  } catch {
    throw RULES.refusal("unavailable");
  }
  const stats = fstatSync(fd, { bigint: true });
  if (stats.isFile() && sameIdentity(fileIdentity(stats), identity)) {
    return { path: absolutePath, fd, byteLength: Number(stats.size) };
  }
  closeSync(fd);
  throw RULES.refusal("changedSinceSelected");
}
