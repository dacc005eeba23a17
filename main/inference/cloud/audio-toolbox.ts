import { lstat } from "node:fs/promises";
import { relative } from "node:path";
import { AudioHelperError, runAudioHelper } from "../../frame/audio-helpers";
import { activeLibraryRootAbs, safePathInsideLibrary } from "../../library/storage-root";
import { syncFile } from "../../storage/durable-files";
import { MAX_AUDIO_BYTES } from "./lyria-response";

const NO_AUDIO_STATUS = 65;

/** A provider's WAV or MP3 as a 16-bit WAV at `destination`, which must not exist yet. */
export async function decodeProviderAudio(
  source: string,
  destination: string,
  signal?: AbortSignal,
) {
  const [from, to] = [insideLibrary(source), insideLibrary(destination)];
  const file = await lstat(source);
  if (!file.isFile() || file.size > MAX_AUDIO_BYTES) {
    throw new Error("Invalid provider audio source");
  }
  await runAudioHelper("audio-export", ["decode-wav", from, to], {
    unsafeMessage: "Audio helper is unavailable",
    maxOutputBytes: 64 * 1024,
    timeoutMs: 60_000,
    signal,
  });
  await syncFile(to);
}

/** The helper ran to its end and found no audio. Any other failure says nothing about the data. */
export function isRefusalOfData(error: unknown) {
  return error instanceof AudioHelperError && error.exitStatus === NO_AUDIO_STATUS;
}

function insideLibrary(path: string) {
  return safePathInsideLibrary(relative(activeLibraryRootAbs(), path));
}
