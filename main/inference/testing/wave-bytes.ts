/**
 * Assembles WAV files in memory from RIFF chunks, with each part exported so that tests can also
 * build unusual files. The samples are always 16-bit integers; another `bitsPerSample` or
 * `formatTag` changes only what the header claims.
 */
interface WaveShape {
  sampleRateHz?: number;
  channelCount?: number;
  formatTag?: number;
  bitsPerSample?: number;
}

/** A WAV of these interleaved samples, or of that many frames of a sawtooth. */
export function waveBytes(content: number | ArrayLike<number> = 4410, shape: WaveShape = {}) {
  // A number counts frames, so 4410 in stereo makes 8820 samples. The sawtooth comes from 16-bit
  // wrapping: sample 337 is 32,689 and sample 338 is -32,750.
  const samples =
    typeof content === "number"
      ? new Int16Array(content * (shape.channelCount ?? 2)).map((_, index) => index * 97)
      : Int16Array.from(content);
  return riff(formatChunk(shape), chunk("data", Buffer.from(samples.buffer)));
}

export function riff(...chunks: Buffer[]) {
  return chunk("RIFF", Buffer.concat([Buffer.from("WAVE"), ...chunks]), { padded: false });
}

export function chunk(id: string, body: Buffer, { padded = true } = {}) {
  // The id is repeated to fill all eight bytes, then the length overwrites the second half, so ids
  // need four characters.
  const header = Buffer.alloc(8, id);
  header.writeUInt32LE(body.length, 4);
  // The length leaves out the padding: a body of 3 bytes says 3 but takes up 4.
  return Buffer.concat([header, body, Buffer.alloc(padded ? body.length % 2 : 0)]);
}

export function formatChunk({
  sampleRateHz = 44_100,
  channelCount = 2,
  formatTag = 1,
  bitsPerSample = 16,
}: WaveShape = {}) {
  const blockAlign = (channelCount * bitsPerSample) / 8;
  const body = Buffer.alloc(16);
  body.writeUInt16LE(formatTag, 0);
  body.writeUInt16LE(channelCount, 2);
  body.writeUInt32LE(sampleRateHz, 4);
  body.writeUInt32LE(sampleRateHz * blockAlign, 8);
  body.writeUInt16LE(blockAlign, 12);
  body.writeUInt16LE(bitsPerSample, 14);
  return chunk("fmt ", body);
}
