import { createReadStream } from "node:fs";
import { lstat, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createPcm16WaveHeader, WAVE_HEADER_BYTES } from "../../../shared/wave-header";
import { readPcm16WaveLayout, type WaveLayout } from "../artifacts/wave-files";
import { StabilityApiError } from "../inference-errors";
import { invalidRequest, MAX_AUDIO_SECONDS, UPLOAD_TOO_LARGE } from "./stability-cloud";

interface PreparedStabilityAudioInput {
  path: string;
  /** Call when the submission is over, however it went. */
  cleanup(): Promise<void>;
}

/** A WAV that Stability takes as a source: the file itself, or a copy lengthened with silence. */
export async function prepareStabilityAudioInput(
  sourcePath: string,
): Promise<PreparedStabilityAudioInput> {
  const file = await lstat(sourcePath);
  if (!file.isFile()) throw invalidRequest("The source audio is not a regular file.");
  if (file.size > MAX_UPLOAD_BYTES) throw tooLarge(UPLOAD_TOO_LARGE);
  const layout = readPcm16WaveLayout(sourcePath);
  const seconds = layout.frameCount / layout.sampleRateHz;
  if (seconds > MAX_AUDIO_SECONDS) {
    throw invalidRequest("The source audio exceeds Stability's 380 second limit.");
  }
  if (seconds >= MIN_AUDIO_INPUT_SECONDS) return { path: sourcePath, cleanup: async () => {} };

  const dataBytes = MIN_AUDIO_INPUT_SECONDS * layout.sampleRateHz * layout.blockAlign;
  if (WAVE_HEADER_BYTES + dataBytes > MAX_UPLOAD_BYTES) {
    throw tooLarge("The padded source audio exceeds Stability's upload limit.");
  }
  const folder = await mkdtemp(join(tmpdir(), "tolmira-stability-upload-"));
  const path = join(folder, "source.wav");
  const cleanup = () => rm(folder, { recursive: true, force: true });
  try {
    const content = paddedWave(sourcePath, layout, dataBytes);
    await writeFile(path, content, { flag: "wx", mode: 0o600, flush: true });
  } catch (error) {
    await cleanup();
    throw error;
  }
  return { path, cleanup };
}

const MIN_AUDIO_INPUT_SECONDS = 6;
const MAX_UPLOAD_BYTES = 100_000_000;
const BLOCK_BYTES = 64 * 1024;

function tooLarge(message: string) {
  return new StabilityApiError("stability_upload_too_large", message, 413);
}

async function* paddedWave(sourcePath: string, layout: WaveLayout, dataBytes: number) {
  yield createPcm16WaveHeader(
    layout.sampleRateHz,
    layout.channelCount,
    dataBytes / layout.blockAlign,
  );
  const start = layout.dataOffset;
  const samples = createReadStream(sourcePath, { start, end: start + layout.dataBytes - 1 });
  yield* samples;
  if (samples.bytesRead < layout.dataBytes) throw new Error("Source audio ended unexpectedly");

  const silence = Buffer.alloc(BLOCK_BYTES);
  for (let left = dataBytes - layout.dataBytes; left > 0; left -= BLOCK_BYTES) {
    yield silence.subarray(0, left);
  }
}
