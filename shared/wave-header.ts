export const WAVE_HEADER_BYTES = 44;

const MAX_UINT32 = 0xffff_ffff;
/** What the RIFF size counts of the header. */
const COUNTED_HEADER_BYTES = WAVE_HEADER_BYTES - 8;

/** What stands before the samples of a plain WAV of interleaved 16-bit PCM. */
export function createPcm16WaveHeader(
  sampleRateHz: number,
  channelCount: number,
  frameCount: number,
): Uint8Array<ArrayBuffer> {
  const blockAlign = channelCount * 2;
  const dataBytes = frameCount * blockAlign;
  const byteRate = sampleRateHz * blockAlign;
  if (
    !Number.isInteger(dataBytes) ||
    dataBytes <= 0 ||
    dataBytes > MAX_UINT32 - COUNTED_HEADER_BYTES ||
    byteRate > MAX_UINT32
  ) {
    throw new Error("Trimmed WAV is too large");
  }

  const header = new Uint8Array(WAVE_HEADER_BYTES);
  const view = new DataView(header.buffer);
  const write = (offset: number, text: string) =>
    header.set(new TextEncoder().encode(text), offset);
  write(0, "RIFF");
  view.setUint32(4, COUNTED_HEADER_BYTES + dataBytes, true);
  write(8, "WAVEfmt ");
  view.setUint32(16, 16, true); // size of the format chunk
  view.setUint16(20, 1, true); // integer PCM
  view.setUint16(22, channelCount, true);
  view.setUint32(24, sampleRateHz, true);
  view.setUint32(28, byteRate, true);
  view.setUint16(32, blockAlign, true);
  view.setUint16(34, 16, true); // bits per sample
  write(36, "data");
  view.setUint32(40, dataBytes, true);
  return header;
}
