import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { READ_WITHOUT_FOLLOWING } from "../../storage/file-streams";

export interface WaveMetadata {
  sampleRateHz: number;
  channelCount: number;
  frameCount: number;
}

export interface WaveLayout extends WaveMetadata {
  formatTag: number;
  /** Where the samples begin in the file. */
  dataOffset: number;
  dataBytes: number;
  /** Bytes per frame. */
  blockAlign: number;
  bitsPerSample: number;
}

/** The file was read, and is not the WAV it should be. A failure to read it is a system error. */
export class MalformedWaveError extends Error {
  override name = "MalformedWaveError";
}

export function readWaveMetadata(path: string): WaveMetadata {
  const { sampleRateHz, channelCount, frameCount } = readWaveLayout(path);
  return { sampleRateHz, channelCount, frameCount };
}

export function readPcm16WaveLayout(path: string): WaveLayout {
  return assertPcm16WaveLayout(readWaveLayout(path));
}

/** Leaves the descriptor open, and its position where it was. */
export function readPcm16WaveLayoutFromFileDescriptor(fd: number): WaveLayout {
  return assertPcm16WaveLayout(readWaveLayoutFromFileDescriptor(fd));
}

/** Null when the file ends earlier. */
export function readBytesAt(fd: number, position: number, length: number): Buffer | null {
  const bytes = Buffer.allocUnsafe(length);
  return readSync(fd, bytes, 0, length, position) === length ? bytes : null;
}

const MAX_WAVE_CHUNKS = 1024;
const RIFF_HEADER_BYTES = 12;
const CHUNK_HEADER_BYTES = 8;
const FORMAT_BYTES = 16;
const INTEGER_PCM = 1;

function readWaveLayout(path: string) {
  const fd = openSync(path, READ_WITHOUT_FOLLOWING);
  try {
    return readWaveLayoutFromFileDescriptor(fd);
  } finally {
    closeSync(fd);
  }
}

function assertPcm16WaveLayout(layout: WaveLayout) {
  const { formatTag, bitsPerSample, blockAlign, channelCount } = layout;
  if (formatTag !== INTEGER_PCM || bitsPerSample !== 16 || blockAlign !== channelCount * 2) {
    throw new MalformedWaveError("Waveform peaks require interleaved 16-bit PCM audio");
  }
  return layout;
}

function readWaveLayoutFromFileDescriptor(fd: number): WaveLayout {
  const { format, data } = findChunks(fd, readContainerEnd(fd));
  if (
    !data ||
    !format?.sampleRateHz ||
    !format.channelCount ||
    !format.blockAlign ||
    !format.bitsPerSample
  ) {
    throw new MalformedWaveError("WAV is missing required fmt or data metadata");
  }
  const frameCount = data.dataBytes / format.blockAlign;
  if (!Number.isInteger(frameCount)) throw new MalformedWaveError("WAV data is not frame aligned");
  if (frameCount === 0) throw new MalformedWaveError("WAV frame count is invalid");
  return { ...format, ...data, frameCount };
}

function readContainerEnd(fd: number) {
  const file = fstatSync(fd);
  if (!file.isFile()) throw new MalformedWaveError("WAV source is not a regular file");
  const header = readBytesAt(fd, 0, RIFF_HEADER_BYTES);
  if (!header || fourLetters(header, 0) !== "RIFF" || fourLetters(header, 8) !== "WAVE") {
    throw new MalformedWaveError("Invalid RIFF/WAVE output");
  }
  const end = CHUNK_HEADER_BYTES + header.readUInt32LE(4);
  if (end < RIFF_HEADER_BYTES || end > file.size) {
    throw new MalformedWaveError("Invalid RIFF container bounds");
  }
  return end;
}

function findChunks(fd: number, containerEnd: number) {
  let format: ReturnType<typeof readFormat> | undefined;
  let data: Pick<WaveLayout, "dataOffset" | "dataBytes"> | undefined;
  let offset = RIFF_HEADER_BYTES;
  for (let count = 1; !(format && data) && offset + CHUNK_HEADER_BYTES <= containerEnd; count++) {
    if (count > MAX_WAVE_CHUNKS) throw new MalformedWaveError("WAV contains too many chunks");
    const header = readBytesAt(fd, offset, CHUNK_HEADER_BYTES);
    if (!header) throw new MalformedWaveError("Invalid WAV chunk header");
    const id = fourLetters(header, 0);
    const size = header.readUInt32LE(4);
    const body = offset + CHUNK_HEADER_BYTES;
    if (body + size > containerEnd) throw new MalformedWaveError("Invalid WAV chunk bounds");

    if (id === "fmt ") format = readFormat(fd, body, size);
    if (id === "data") data ??= { dataOffset: body, dataBytes: size };

    offset = body + size + (size % 2);
    if (offset > containerEnd) throw new MalformedWaveError("Invalid WAV chunk padding");
  }
  return { format, data };
}

function readFormat(fd: number, position: number, size: number) {
  const bytes = size >= FORMAT_BYTES ? readBytesAt(fd, position, FORMAT_BYTES) : null;
  if (!bytes) throw new MalformedWaveError("Invalid WAV fmt chunk");
  return {
    formatTag: bytes.readUInt16LE(0),
    channelCount: bytes.readUInt16LE(2),
    sampleRateHz: bytes.readUInt32LE(4),
    blockAlign: bytes.readUInt16LE(12),
    bitsPerSample: bytes.readUInt16LE(14),
  };
}

function fourLetters(bytes: Buffer, offset: number) {
  return bytes.toString("latin1", offset, offset + 4);
}
