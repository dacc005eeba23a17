import type { ConvertedAudioFormat } from "../../shared/exports";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { AAC_CODEC, PAD_SHORT_AUDIO } from "../ffmpeg/helper-program";

const AAC = ["-af", PAD_SHORT_AUDIO, ...AAC_CODEC, "-b:a", "256k"];
const INDEX_FIRST = ["-movflags", "+faststart"];

/** The output's name says nothing of its format, so each names its muxer. */
const ENCODINGS: Record<ConvertedAudioFormat, string[]> = {
  aiff: ["-c:a", "pcm_s16be", "-f", "aiff"],
  flac: ["-c:a", "flac", "-f", "flac"],
  aac: [...AAC, "-f", "adts"],
  m4a: [...AAC, ...INDEX_FIRST, "-f", "ipod"],
  m4r: [...AAC, ...INDEX_FIRST, "-f", "ipod"],
  mp4: [...AAC, ...INDEX_FIRST, "-f", "mp4"],
};

export function isConvertedFormat(value: string | undefined): value is ConvertedAudioFormat {
  return value !== undefined && Object.hasOwn(ENCODINGS, value);
}

/** Rate, channels and length stay as they are. */
export async function convertWave(format: ConvertedAudioFormat, input: string, output: string) {
  await runFfmpeg([
    // Without it, this ffmpeg reports success when the disk fills while it closes the file.
    "-xerror",
    ...["-f", "wav", "-i", `file:${input}`],
    ...["-map_metadata", "-1", ...ENCODINGS[format], "-n", `file:${output}`],
  ]);
}
