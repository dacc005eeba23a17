/** The body of a WAV's first chunk of that name. It ends where the file does. */
export function chunkOf(wave: Buffer, name: string) {
  if (!/^RIFF.{4}WAVE/s.test(wave.toString("latin1", 0, 12))) return undefined;
  for (let at = 12; at + 8 <= wave.length; ) {
    const length = wave.readUInt32LE(at + 4);
    if (wave.toString("latin1", at, at + 4) === name) return wave.subarray(at + 8, at + 8 + length);
    at += 8 + length + (length % 2);
  }
}
