import {
  deinterleavePeakChannels,
  type PeakBits,
  peakChannelType,
  requirePeakBits,
} from "./peak-channels";
import { PeakStore } from "./peak-store";
import { requireSafeIntegerAtLeast, safeIntegerProduct } from "./safe-integers";

export const AUDIOWAVEFORM_VERSION = 2;
export const AUDIOWAVEFORM_HEADER_BYTES = 24;
export const AUDIOWAVEFORM_FORMAT_8_BIT = 1;
const AUDIOWAVEFORM_FORMAT_16_BIT = 0;
/** Version 1 files are mono and end their header before the channel count. */
const VERSION_1_HEADER_BYTES = 20;

/** The header of a peaks file. Min/max pairs follow it, pixel by pixel and channel by channel. */
export interface AudiowaveformHeader {
  version: number;
  flags: number;
  sampleRate: number;
  samplesPerPixel: number;
  /** Pixels per channel. */
  length: number;
  channels: number;
}

/** What a variation knows about its audio; null until the audio is finished. */
interface PeaksSource {
  sourceSampleRateHz: number | null;
  sourceChannelCount: number | null;
  sourceFrameCount: number | null;
}

/** Reads the fields as they stand and judges none of them. */
export function readAudiowaveformHeader(bytes: Uint8Array): AudiowaveformHeader {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const version = view.getInt32(0, true);
  const hasChannelCount = version !== 1 && bytes.byteLength >= AUDIOWAVEFORM_HEADER_BYTES;
  return {
    version,
    flags: view.getUint32(4, true),
    sampleRate: view.getInt32(8, true),
    samplesPerPixel: view.getInt32(12, true),
    length: view.getUint32(16, true),
    channels: hasChannelCount ? view.getInt32(20, true) : 1,
  };
}

/** The header that we write: the current version, with 8-bit values unless told otherwise. */
export function encodeAudiowaveformHeader({
  version = AUDIOWAVEFORM_VERSION,
  flags = AUDIOWAVEFORM_FORMAT_8_BIT,
  ...dimensions
}: Omit<AudiowaveformHeader, "version" | "flags"> & Partial<AudiowaveformHeader>) {
  const view = new DataView(new ArrayBuffer(AUDIOWAVEFORM_HEADER_BYTES));
  view.setInt32(0, version, true);
  view.setUint32(4, flags, true);
  view.setInt32(8, dimensions.sampleRate, true);
  view.setInt32(12, dimensions.samplesPerPixel, true);
  view.setUint32(16, dimensions.length, true);
  view.setInt32(20, dimensions.channels, true);
  return new Uint8Array(view.buffer);
}

/** The file stores no frame count, so the result covers whole pixels. */
export function parseAudiowaveformBinary(bytes: ArrayBuffer) {
  if (!(bytes instanceof ArrayBuffer)) throw new TypeError("Expected an ArrayBuffer");
  requireHeaderBytes(bytes, VERSION_1_HEADER_BYTES);
  const header = readAudiowaveformHeader(new Uint8Array(bytes));
  const { version, flags, sampleRate, samplesPerPixel, length, channels } = header;
  if (version !== 1 && version !== AUDIOWAVEFORM_VERSION) {
    throw new RangeError(`Unsupported waveform binary version ${version}`);
  }
  const headerBytes = version === 1 ? VERSION_1_HEADER_BYTES : AUDIOWAVEFORM_HEADER_BYTES;
  requireHeaderBytes(bytes, headerBytes);
  if (flags !== AUDIOWAVEFORM_FORMAT_8_BIT && flags !== AUDIOWAVEFORM_FORMAT_16_BIT) {
    throw new RangeError("Waveform binary format is invalid");
  }
  const bits = flags === AUDIOWAVEFORM_FORMAT_8_BIT ? 8 : 16;
  requireDimensions(sampleRate, samplesPerPixel, channels);
  const valueBytes = safeIntegerProduct([length, channels, 2, bits / 8], "waveform byte length");
  if (headerBytes + valueBytes !== bytes.byteLength) {
    throw new RangeError("Waveform binary length does not match its header");
  }
  return peakStoreFromAudiowaveform(
    sampleRate,
    samplesPerPixel,
    bits,
    channels,
    length,
    safeIntegerProduct([length, samplesPerPixel], "source frame count"),
    readValues(bytes, headerBytes, bits),
  );
}

export function peakStoreFromAudiowaveform(
  sampleRate: number,
  samplesPerPixel: number,
  bits: number,
  channels: number,
  length: number,
  sourceFrameCount: number,
  values: ArrayLike<number>,
) {
  requireDimensions(sampleRate, samplesPerPixel, channels);
  requireSafeIntegerAtLeast(length, "length", 0);
  requireSafeIntegerAtLeast(sourceFrameCount, "source_frame_count", 0);
  requirePeakBits(bits);
  const expected = safeIntegerProduct([length, channels, 2], "waveform data length");
  if (values.length !== expected) {
    throw new RangeError(`Expected ${expected} waveform values, received ${values.length}`);
  }
  if (sourceFrameCount > safeIntegerProduct([length, samplesPerPixel], "waveform frame capacity")) {
    throw new RangeError("source_frame_count exceeds the represented waveform range");
  }
  // Without pixels the size of the file puts no bound on the channels that its header may claim.
  if (length === 0 && channels > MAX_WAVE_CHANNELS) {
    throw new RangeError("Waveform binary format is invalid");
  }
  if (!(values instanceof peakChannelType(bits))) requireValuesOfWidth(values, bits);
  requireOrderedPairs(values);
  const data = deinterleavePeakChannels(values, channels, length, bits);
  return new PeakStore({ sampleRate, sourceFrameCount, samplesPerPixel, bits, data });
}

/** Parses fetched peaks and makes sure that they describe this very audio. */
export function peakStoreForVariation(bytes: ArrayBuffer, variation: PeaksSource) {
  const { sourceSampleRateHz, sourceChannelCount, sourceFrameCount } = variation;
  if (sourceSampleRateHz === null || sourceChannelCount === null || sourceFrameCount === null) {
    throw new Error("The generated audio variation is missing source waveform metadata.");
  }
  const parsed = parseAudiowaveformBinary(bytes);
  if (parsed.sample_rate !== sourceSampleRateHz) {
    throw new Error("The precomputed waveform sample rate does not match the audio.");
  }
  if (parsed.channels !== sourceChannelCount) {
    throw new Error("The precomputed waveform channel count does not match the audio.");
  }
  if (parsed.length !== Math.ceil(sourceFrameCount / parsed.scale)) {
    throw new Error("The precomputed waveform does not cover the complete audio.");
  }
  return new PeakStore({
    sampleRate: sourceSampleRateHz,
    sourceFrameCount,
    samplesPerPixel: parsed.scale,
    bits: parsed.bits,
    data: parsed.toPeakData().data,
  });
}

const MAX_WAVE_CHANNELS = 0xffff;

function requireHeaderBytes(bytes: ArrayBuffer, headerBytes: number) {
  if (bytes.byteLength < headerBytes) throw new RangeError("Waveform binary header is truncated");
}

function requireDimensions(sampleRate: number, samplesPerPixel: number, channels: number) {
  requireSafeIntegerAtLeast(sampleRate, "sample_rate", 1);
  requireSafeIntegerAtLeast(samplesPerPixel, "samples_per_pixel", 1);
  requireSafeIntegerAtLeast(channels, "channels", 1);
}

function readValues(bytes: ArrayBuffer, offset: number, bits: PeakBits) {
  if (bits === 8) return new Int8Array(bytes, offset);
  const view = new DataView(bytes, offset);
  return new Int16Array(view.byteLength / 2).map((_, index) => view.getInt16(index * 2, true));
}

function requireValuesOfWidth(values: ArrayLike<number>, bits: PeakBits) {
  const limit = 2 ** (bits - 1);
  for (const value of Array.from(values)) {
    if (!Number.isInteger(value)) throw new TypeError("Waveform values must be integers");
    if (value < -limit || value >= limit) {
      throw new RangeError(`Waveform values exceed the signed ${bits}-bit range`);
    }
  }
}

function requireOrderedPairs(values: ArrayLike<number>) {
  for (let index = 0; index < values.length; index += 2) {
    if ((values[index] ?? 0) > (values[index + 1] ?? 0)) {
      throw new RangeError("Waveform minimum must not exceed its maximum");
    }
  }
}
