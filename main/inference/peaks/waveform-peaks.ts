/*
 * Makes and checks the file that lies beside a WAV and holds a minimum and a maximum per channel
 * for each stretch of audio. `peaksInfoFor` derives the expected header and byte length from the
 * WAV's measurements alone, and writer and validator both use it, so they can't disagree.
 * `ensureWaveformPeaks` validates what is there and generates only when that fails. Generation
 * scans the WAV, writes a partial file next to the target, validates it and renames it into place.
 * The map of runs in flight is the only shared state.
 */
import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, openSync } from "node:fs";
import { open, rename, rm } from "node:fs/promises";
import { isIntegerBetween } from "../../../shared/guards";
import {
  AUDIOWAVEFORM_FORMAT_8_BIT,
  AUDIOWAVEFORM_HEADER_BYTES,
  AUDIOWAVEFORM_VERSION,
  encodeAudiowaveformHeader,
  readAudiowaveformHeader,
} from "../../../shared/peaks/audiowaveform";
import { READ_WITHOUT_FOLLOWING } from "../../storage/file-streams";
import { isSameFile } from "../../storage/safe-paths";
import {
  readBytesAt,
  readPcm16WaveLayoutFromFileDescriptor,
  type WaveMetadata,
} from "../artifacts/wave-files";
import { scanPeaks } from "./peak-scan";

const WAVEFORM_PEAKS_SUFFIX = ".peaks.dat";
/**
 * Partials are named by adding `.partial-` and a UUID to the peaks path, so their names contain
 * this text when that path came from `waveformPeaksPathForAudio`. Change both together.
 */
export const WAVEFORM_PEAKS_PARTIAL_MARKER = `${WAVEFORM_PEAKS_SUFFIX}.partial-`;

interface WaveformPeaksInfo extends WaveMetadata {
  bits: 8;
  /**
   * WAV frames merged into one point. The last point may cover fewer.
   */
  samplesPerPixel: number;
  /** Points per channel. */
  length: number;
  /**
   * Size of the whole file, header included.
   */
  byteLength: number;
}

export interface PeaksOptions {
  /** Asked between chunks and before each step of publishing. */
  shouldAbort?: () => boolean;
}

export class WaveformPeakGenerationAbortedError extends Error {
  override name = "WaveformPeakGenerationAbortedError";
  constructor() {
    super("Waveform peak generation was cancelled");
  }
}

export function waveformPeaksPathForAudio(audioPath: string) {
  return audioPath + WAVEFORM_PEAKS_SUFFIX;
}

/** Whether a peaks file can describe audio of this shape. */
export function canDrawWaveform({ sampleRateHz, channelCount }: WaveMetadata) {
  return isIntegerBetween(sampleRateHz, 1, 2 ** 31 - 1) && isIntegerBetween(channelCount, 1, 2);
}

/** Keeps a valid peaks file and replaces any other. Callers for one path share one run. */
export function ensureWaveformPeaks(
  audioPath: string,
  peaksPath: string,
  expected: WaveMetadata,
  options: PeaksOptions = {},
): Promise<WaveformPeaksInfo> {
  // Whoever joins a run gets it with the first caller's `expected` and `shouldAbort`, and is
  // rejected with it if it is cancelled. `finally` deletes the entry in a later microtask, so the
  // `set` below comes first even when validation succeeds without waiting.
  const run =
    inFlight.get(peaksPath) ??
    keepOrGenerate(audioPath, peaksPath, expected, options).finally(() =>
      inFlight.delete(peaksPath),
    );
  inFlight.set(peaksPath, run);
  return run;
}

export async function generateWaveformPeaksFile(
  audioPath: string,
  peaksPath: string,
  expected: WaveMetadata,
  options: PeaksOptions = {},
): Promise<WaveformPeaksInfo> {
  const info = peaksInfoFor(expected);
  const checkpoint = () => throwIfAborted(options);
  checkpoint();
  const values = await readPeaks(audioPath, info, checkpoint);
  const header = encodeAudiowaveformHeader({
    sampleRate: info.sampleRateHz,
    samplesPerPixel: info.samplesPerPixel,
    length: info.length,
    channels: info.channelCount,
  });

  // Cancelling here leaves nothing to remove, as the partial doesn't exist yet.
  checkpoint();
  const partialPath = `${peaksPath}.partial-${randomUUID()}`;
  try {
    // Takes the entire underlying buffer, so `values` must span it exactly. Surplus bytes would
    // fail the length check that follows.
    await writeDurably(partialPath, Buffer.concat([header, new Uint8Array(values.buffer)]));
    validateWaveformPeaksFile(partialPath, expected);
    // The last chance to cancel: after the rename the new file is in place.
    checkpoint();
    await rename(partialPath, peaksPath);
  } catch (error) {
    // `force` covers a partial that was never created, so the first error is the one that gets
    // out.
    await rm(partialPath, { force: true });
    throw error;
  }
  return validateWaveformPeaksFile(peaksPath, expected);
}

export function validateWaveformPeaksFile(path: string, expected: WaveMetadata) {
  const fd = openSync(path, READ_WITHOUT_FOLLOWING);
  try {
    return validateWaveformPeaksFileDescriptor(fd, expected);
  } finally {
    closeSync(fd);
  }
}

/** The file stores no frame count, so it can only be judged beside the WAV's own measurements. */
export function validateWaveformPeaksFileDescriptor(fd: number, expected: WaveMetadata) {
  const info = peaksInfoFor(expected);
  const file = fstatSync(fd);
  if (!file.isFile() || file.size < AUDIOWAVEFORM_HEADER_BYTES) {
    throw new Error("Waveform peaks are not a regular audiowaveform file");
  }
  // The header goes first: once its length and channels match, `info.byteLength` is also the size
  // that the header promises.
  assertHeaderMatches(readPeaksBytes(fd, 0, AUDIOWAVEFORM_HEADER_BYTES), info);
  if (file.size !== info.byteLength) {
    throw new Error("Waveform peak byte length does not match its header");
  }
  const bytes = readPeaksBytes(
    fd,
    AUDIOWAVEFORM_HEADER_BYTES,
    file.size - AUDIOWAVEFORM_HEADER_BYTES,
  );
  // A signed view of the same memory. The offset matters because the bytes may not begin at the
  // start of their buffer.
  const values = new Int8Array(bytes.buffer, bytes.byteOffset, bytes.length);
  // Values come as minimum, maximum: -3, 5 passes and 5, -3 throws. The size check above makes
  // their number even, so no pair is cut.
  for (let index = 0; index < values.length; index += 2) {
    if ((values[index] ?? 0) > (values[index + 1] ?? 0)) {
      throw new Error("Waveform peak minimum exceeds its maximum");
    }
  }
  return info;
}

const MAX_PEAK_POINTS = 65_536;
const SOURCE_MISMATCH = "Waveform peak source metadata does not match the WAV";

const inFlight = new Map<string, Promise<WaveformPeaksInfo>>();

async function keepOrGenerate(
  audioPath: string,
  peaksPath: string,
  expected: WaveMetadata,
  options: PeaksOptions,
) {
  throwIfAborted(options);
  try {
    return validateWaveformPeaksFile(peaksPath, expected);
  } catch {
    // A missing file lands here too, hence `force`. A directory at this path isn't removed, since
    // `recursive` isn't set, and that error reaches the caller.
    await rm(peaksPath, { force: true });
    return generateWaveformPeaksFile(audioPath, peaksPath, expected, options);
  }
}

function throwIfAborted({ shouldAbort }: PeaksOptions) {
  if (shouldAbort?.()) throw new WaveformPeakGenerationAbortedError();
}

function peaksInfoFor(source: WaveMetadata): WaveformPeaksInfo {
  const { sampleRateHz, channelCount, frameCount } = source;
  if (!canDrawWaveform(source)) {
    throw new Error("Waveform peaks require mono or stereo WAV source metadata");
  }
  // Zero frames would give zero samples per pixel and then 0 / 0 as the length.
  if (!isIntegerBetween(frameCount, 1)) {
    throw new Error("Waveform peak source frame count is invalid");
  }
  // Rounding up keeps the points within the maximum. 100,000 frames give 2 samples per pixel and
  // 50,000 points, in stereo 200,000 bytes after the header. 65,537 frames give 32,769 points, the
  // last from a single frame.
  const samplesPerPixel = Math.ceil(frameCount / MAX_PEAK_POINTS);
  const length = Math.ceil(frameCount / samplesPerPixel);
  const byteLength = AUDIOWAVEFORM_HEADER_BYTES + length * channelCount * 2;
  return { sampleRateHz, channelCount, frameCount, bits: 8, samplesPerPixel, length, byteLength };
}

async function readPeaks(audioPath: string, info: WaveformPeaksInfo, checkpoint: () => void) {
  const wave = await open(audioPath, READ_WITHOUT_FOLLOWING);
  try {
    const before = fstatSync(wave.fd, { bigint: true });
    const layout = readPcm16WaveLayoutFromFileDescriptor(wave.fd);
    if (
      layout.sampleRateHz !== info.sampleRateHz ||
      layout.channelCount !== info.channelCount ||
      layout.frameCount !== info.frameCount
    ) {
      throw new Error(SOURCE_MISMATCH);
    }
    const values = await scanPeaks(wave, layout, info.samplesPerPixel, checkpoint);
    // A write during the scan could mix old and new samples in one result. The `bigint` form of
    // the stats carries the modification time in nanoseconds, which shows changes that
    // milliseconds would miss.
    const after = fstatSync(wave.fd, { bigint: true });
    if (
      !isSameFile(before, after) ||
      before.size !== after.size ||
      before.mtimeNs !== after.mtimeNs
    ) {
      throw new Error("WAV changed while generating waveform peaks");
    }
    return values;
  } finally {
    await wave.close();
  }
}

async function writeDurably(path: string, bytes: Uint8Array) {
  // `wx` refuses a path that exists, so no other file is overwritten.
  const file = await open(path, "wx", 0o600);
  try {
    await file.writeFile(bytes);
    // Flushed before the caller renames it, or a power loss could leave the final name on
    // incomplete contents.
    await file.sync();
  } finally {
    await file.close();
  }
}

function readPeaksBytes(fd: number, position: number, length: number) {
  const bytes = readBytesAt(fd, position, length);
  if (!bytes) throw new Error("Waveform peaks are truncated");
  return bytes;
}

function assertHeaderMatches(bytes: Uint8Array, info: WaveformPeaksInfo) {
  const { version, flags, sampleRate, samplesPerPixel, length, channels } =
    readAudiowaveformHeader(bytes);
  if (version !== AUDIOWAVEFORM_VERSION) {
    throw new Error("Waveform peaks use an unsupported format version");
  }
  if (flags !== AUDIOWAVEFORM_FORMAT_8_BIT) {
    throw new Error("Waveform peaks must use signed 8-bit values");
  }
  // Such values would fail the comparisons below as well, but here they get a message of their
  // own.
  if (Math.min(sampleRate, samplesPerPixel, length, channels) <= 0) {
    throw new Error("Waveform peak header dimensions are invalid");
  }
  if (sampleRate !== info.sampleRateHz || channels !== info.channelCount) {
    throw new Error(SOURCE_MISMATCH);
  }
  if (samplesPerPixel !== info.samplesPerPixel) {
    throw new Error("Waveform peak resolution does not match the WAV");
  }
  if (length !== info.length) throw new Error("Waveform peak coverage does not match the WAV");
}
