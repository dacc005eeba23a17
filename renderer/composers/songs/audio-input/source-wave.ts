/** An uncompressed WAV. Unlike other formats, it can be cut anywhere. */
export interface SourceWave {
  sampleRateHz: number;
  frameCount: number;
  /** A WAV of the same format. It ends earlier where the source does. */
  excerpt(startSecond: number, endSecond: number): Blob;
}

/** Null for every other file, and for one whose header leaves a doubt. */
export async function readSourceWave(source: Blob): Promise<SourceWave | null> {
  const { format, data } = await findChunks(source);
  if (!format || !data || format.size < FORMAT_BYTES) return null;
  const fields = new DataView(await format.slice(0, FORMAT_BYTES).arrayBuffer());
  const sampleRateHz = fields.getUint32(4, true);
  const frameBytes = fields.getUint16(12, true);
  const isUncompressed =
    UNCOMPRESSED_FORMAT_TAGS.includes(fields.getUint16(0, true)) &&
    frameBytes * 8 === fields.getUint16(2, true) * fields.getUint16(14, true);
  if (!isUncompressed || sampleRateHz === 0 || frameBytes === 0 || data.size === 0) return null;

  const secondBytes = sampleRateHz * frameBytes;
  return {
    sampleRateHz,
    frameCount: Math.floor(data.size / frameBytes),
    excerpt(startSecond, endSecond) {
      const samples = data.slice(startSecond * secondBytes, endSecond * secondBytes);
      return chunk("RIFF", new Blob(["WAVE", chunk("fmt ", format), chunk("data", samples)]));
    },
  };
}

const RIFF_HEADER_BYTES = 12;
const CHUNK_HEADER_BYTES = 8;
const FORMAT_BYTES = 16;
const MAX_CHUNKS = 64;
/** Integers, floating point, and the extensible form of both. */
const UNCOMPRESSED_FORMAT_TAGS = [1, 3, 0xfffe];

/** A chunk that declares more than the file holds ends with the file. */
async function findChunks(source: Blob) {
  const found: { format?: Blob; data?: Blob } = {};
  const riff = await source.slice(0, RIFF_HEADER_BYTES).arrayBuffer();
  if (!/^RIFF.{4}WAVE/s.test(letters(riff))) return found;

  let offset = RIFF_HEADER_BYTES;
  for (let count = 0; count < MAX_CHUNKS && !found.data; count++) {
    const body = offset + CHUNK_HEADER_BYTES;
    if (body > source.size) break;
    const header = await source.slice(offset, body).arrayBuffer();
    const size = new DataView(header).getUint32(4, true);
    if (letters(header).startsWith("fmt ")) found.format = source.slice(body, body + size);
    if (letters(header).startsWith("data")) found.data = source.slice(body, body + size);
    offset = body + size + (size % 2);
  }
  return found;
}

function letters(bytes: ArrayBuffer) {
  return String.fromCharCode(...new Uint8Array(bytes));
}

function chunk(id: string, body: Blob) {
  const size = new ArrayBuffer(4);
  new DataView(size).setUint32(0, body.size, true);
  return new Blob([id, size, body, new ArrayBuffer(body.size % 2)]);
}
