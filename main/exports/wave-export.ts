import { type FileHandle, open } from "node:fs/promises";
import { MIB } from "../../shared/byte-units";
import type { GeneratedAudioExportRange } from "../../shared/exports";
import { createPcm16WaveHeader } from "../../shared/wave-header";
import { readPcm16WaveLayoutFromFileDescriptor } from "../inference/artifacts/wave-files";
import type { ExportDestination } from "./destination";
import {
  type GeneratedAudioExportSource,
  holdsFramesOf,
  openExportSource,
  trimmedFrameCount,
} from "./export-source";
import { exportThroughFile } from "./staging";
import { AUDIO_WORDING } from "./wording";

const COPY_CHUNK_BYTES = MIB;

type OpenSource = Awaited<ReturnType<typeof openExportSource>>;

/** The caller holds the source's artifact lock. */
export function writeGeneratedAudioWaveExportLocked(
  sourcePath: string,
  destination: ExportDestination,
  audio: GeneratedAudioExportSource,
  range: GeneratedAudioExportRange,
) {
  return exportThroughFile({ ...destination, sourcePath }, (stagedPath) =>
    writeWaveCopy(sourcePath, stagedPath, audio, range),
  );
}

/** Creates a private file inside some staging, and reads its header back. It is not synced. */
export async function writeWaveCopy(
  sourcePath: string,
  path: string,
  audio: GeneratedAudioExportSource,
  range: GeneratedAudioExportRange,
  wording = AUDIO_WORDING,
) {
  const source = await openExportSource(sourcePath, audio, wording);
  let output: FileHandle | undefined;
  try {
    output = await open(path, "wx+", 0o600);
    for await (const bytes of waveExportBytes(source, audio, range)) await writeAll(output, bytes);
    const frameCount = range === "trimmed" ? trimmedFrameCount(audio) : audio.sourceFrameCount;
    if (!holdsFramesOf(audio, readPcm16WaveLayoutFromFileDescriptor(output.fd), frameCount)) {
      throw new Error("Completed WAV export failed validation");
    }
    // A network share may tell only now that it is full.
    await output.close();
  } finally {
    await Promise.allSettled([source.file.close(), output?.close()]);
  }
}

/**
 * The source's own bytes, or its trimmed frames under a plain header. All pieces pass through one
 * buffer, so each lasts only until the next is asked for.
 */
export async function* waveExportBytes(
  { file, layout, byteLength }: OpenSource,
  audio: GeneratedAudioExportSource,
  range: GeneratedAudioExportRange,
): AsyncGenerator<Uint8Array> {
  let position = 0;
  let end = byteLength;
  if (range === "trimmed") {
    yield createPcm16WaveHeader(layout.sampleRateHz, layout.channelCount, trimmedFrameCount(audio));
    position = layout.dataOffset + audio.trim.startFrame * layout.blockAlign;
    end = layout.dataOffset + audio.trim.endFrame * layout.blockAlign;
  }
  const buffer = Buffer.allocUnsafe(Math.min(COPY_CHUNK_BYTES, end - position));
  for (; position < end; position += buffer.length) {
    const length = Math.min(buffer.length, end - position);
    const { bytesRead } = await file.read(buffer, 0, length, position);
    if (bytesRead < length) throw new Error("Generated WAV ended before the export completed");
    yield buffer.subarray(0, length);
  }
}

async function writeAll(output: FileHandle, bytes: Uint8Array) {
  for (let offset = 0; offset < bytes.length; ) {
    const { bytesWritten } = await output.write(bytes, offset);
    if (bytesWritten === 0) throw new Error("Could not write audio export");
    offset += bytesWritten;
  }
}
