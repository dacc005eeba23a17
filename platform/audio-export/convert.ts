import type { GeneratedAudioExportFormat } from "../../shared/exports";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { PAD_SHORT_AUDIO } from "../ffmpeg/helper-program";

type ConvertedFormat = Exclude<GeneratedAudioExportFormat, "wav">;

const AAC = ["-af", PAD_SHORT_AUDIO, "-c:a", "aac", "-profile:a", "aac_low", "-b:a", "256k"];
const INDEX_FIRST = ["-movflags", "+faststart"];

/** The output's name says nothing of its format, so each names its muxer. */
const ENCODINGS: Record<ConvertedFormat, string[]> = {
  aiff: ["-c:a", "pcm_s16be", "-f", "aiff"],
  flac: ["-c:a", "flac", "-f", "flac"],
  aac: [...AAC, "-f", "adts"],
  m4a: [...AAC, ...INDEX_FIRST, "-f", "ipod"],
  m4r: [...AAC, ...INDEX_FIRST, "-f", "ipod"],
  mp4: [...AAC, ...INDEX_FIRST, "-f", "mp4"],
};

export function isConvertedFormat(value: string | undefined): value is ConvertedFormat {
  return value !== undefined && Object.hasOwn(ENCODINGS, value);
}

/** Rate, channels and length stay as they are. */
export async function convertWave(format: ConvertedFormat, input: string, output: string) {
  await runFfmpeg([
    // Without it, this ffmpeg reports success when the disk fills while it closes the file.
    "-xerror",
    ...["-f", "wav", "-i", `file:${input}`],
    ...["-map_metadata", "-1", ...ENCODINGS[format], "-n", `file:${output}`],
  ]);
}
