/*
 * Exports a take in a converted audio format. A WAV copy of the wanted range is staged, a
 * converter turns it into the target format, and the result's first bytes are checked before its
 * path is handed on for placement. The converter is passed in, with the native helper run as the
 * implementation here.
 */
import { open } from "node:fs/promises";
import { join } from "node:path";
import { MIB } from "../../shared/byte-units";
import {
  type ConvertedAudioFormat,
  type GeneratedAudioExportRange,
  generatedAudioExportFormatDetails,
} from "../../shared/exports";
import { runAudioHelper } from "../frame/audio-helpers";
import { readBytesAt } from "../inference/artifacts/wave-files";
import { READ_WITHOUT_FOLLOWING } from "../storage/file-streams";
import type { ExportDestination } from "./destination";
import type { GeneratedAudioExportSource } from "./export-source";
import { exportThroughFolder } from "./staging";
import { writeWaveCopy } from "./wave-export";

export type ConvertAudio = typeof runNativeAudioToolboxConversion;

const AUDIO_EXPORT_HELPER_TIMEOUT_MS = 300_000;
/**
 * Enough for the longest check: the AIFF form type sits in bytes 8 to 11.
 */
const SIGNATURE_BYTES = 12;

/** The caller holds the source's artifact lock. */
export function writeGeneratedAudioConvertedExportLocked(
  sourcePath: string,
  destination: ExportDestination,
  audio: GeneratedAudioExportSource,
  range: GeneratedAudioExportRange,
  format: ConvertedAudioFormat,
  convert: ConvertAudio,
) {
  // The source path is added to the destination so that the source WAV can be recognized and
  // refused as a target.
  return exportThroughFolder({ ...destination, sourcePath }, ".tolmira-export-", async (folder) => {
    const wavePath = join(folder, "input.wav");
    const outputPath = join(folder, "output.partial");
    await writeWaveCopy(sourcePath, wavePath, audio, range);
    await convert(wavePath, outputPath, format);
    // A converter that returns without an error is not enough; the output must also look like the
    // format.
    await validateConvertedAudio(outputPath, format);
    return outputPath;
  });
}

export async function runNativeAudioToolboxConversion(
  sourceWavePath: string,
  destinationPath: string,
  format: ConvertedAudioFormat,
) {
  try {
    await runAudioHelper("audio-export", [format, sourceWavePath, destinationPath], {
      unsafeMessage: "Audio export helper is not a safe executable",
      maxOutputBytes: MIB,
      timeoutMs: AUDIO_EXPORT_HELPER_TIMEOUT_MS,
    });
  } catch (cause) {
    const { label } = generatedAudioExportFormatDetails(format);
    // The message names just the format; the helper's own error stays reachable as the cause.
    throw new Error(`${label} conversion failed`, { cause });
  }
}

async function validateConvertedAudio(outputPath: string, format: ConvertedAudioFormat) {
  const file = await open(outputPath, READ_WITHOUT_FOLLOWING);
  try {
    const stats = await file.stat();
    // A file too short for the signature is refused here with the same message as one that is not
    // regular.
    if (!stats.isFile() || stats.size < SIGNATURE_BYTES) {
      throw new Error("Converted audio is not a regular file");
    }
    const header = readBytesAt(file.fd, 0, SIGNATURE_BYTES);
    if (!header || !hasConvertedAudioSignature(format, header)) {
      const { label } = generatedAudioExportFormatDetails(format);
      throw new Error(`Completed ${label} export failed validation`);
    }
  } finally {
    await file.close();
  }
}

function hasConvertedAudioSignature(format: ConvertedAudioFormat, header: Buffer): boolean {
  const reads = (offset: number, text: string) =>
    header.toString("latin1", offset, offset + 4) === text;
  switch (format) {
    case "aiff":
      // Bytes 4 to 7 hold the chunk size and are skipped. The compressed variant, marked "AIFC",
      // does not pass.
      return reads(0, "FORM") && reads(8, "AIFF");
    case "flac":
      return reads(0, "fLaC");
    // The mask ignores the version and checksum bits: 0xFFF1 and 0xFFF9 both give 0xFFF0, while an
    // MP3 header such as 0xFFFB gives 0xFFF2 and fails.
    case "aac":
      // An ADTS frame: the sync word and layer 0, of either MPEG version, with or without checksum.
      return (header.readUInt16BE(0) & 0xfff6) === 0xfff0;
    // These share the MP4 container, whose first box has its size in bytes 0 to 3 and its type
    // after that. The brand is not compared, so the three are not told apart.
    case "m4a":
    case "m4r":
    case "mp4":
      return reads(4, "ftyp");
  }
}
