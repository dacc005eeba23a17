import { join } from "node:path";
import { isRfcUuid } from "../../../../shared/guards";
import { SONG_AUDIO_INPUTS_FOLDER } from "../../../library/audio-input-files";
import { activeLibraryRootAbs, safePathInsideLibrary } from "../../../library/storage-root";
import { invalidAudioInput, SongAudioInputError } from "./input-errors";

/** No row holds a path: it is made anew each time, and so follows the library when that moves. */
export function songAudioInputPath(id: unknown) {
  if (!isRfcUuid(id)) throw invalidAudioInput("Song audio input ID must be a UUID");
  return join(songAudioInputsDirectory(), `${id.toLowerCase()}.wav`);
}

/** It need not exist yet, but no link may lie on the way. */
export function songAudioInputsDirectory() {
  try {
    const folder = safePathInsideLibrary(SONG_AUDIO_INPUTS_FOLDER);
    if (folder === join(activeLibraryRootAbs(), SONG_AUDIO_INPUTS_FOLDER)) return folder;
  } catch {
    // A drive that is away is told in the same words.
  }
  throw unsafePath("The song audio input directory is invalid.");
}

export function unsafePath(message: string) {
  return new SongAudioInputError(409, message, "song_audio_input_unsafe_path");
}
