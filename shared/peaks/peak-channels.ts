export type PeakBits = 8 | 16;

/** Interleaved pairs: entry 2k is the minimum of pixel k, entry 2k + 1 its maximum. */
export type PeakChannel = Int8Array | Int16Array;

export function requirePeakBits(bits: number): asserts bits is PeakBits {
  if (bits !== 8 && bits !== 16) throw new RangeError("bits must be 8 or 16");
}

export function peakChannelType(bits: PeakBits) {
  return bits === 8 ? Int8Array : Int16Array;
}

export function createPeakChannel(bits: PeakBits, length: number): PeakChannel {
  return new (peakChannelType(bits))(length);
}

export function copyPeakChannel(channel: PeakChannel): PeakChannel {
  return channel.slice();
}

/** Answers how many pairs each channel holds. */
export function validatePeakChannelData(data: readonly PeakChannel[], bits: PeakBits) {
  const [first] = data;
  if (!first) throw new RangeError("Peak data must contain at least one channel");
  if (first.length % 2 !== 0) {
    throw new RangeError("Peak channel data must contain interleaved min/max pairs");
  }
  const type = peakChannelType(bits);
  for (const channel of data) {
    if (!(channel instanceof type)) throw new TypeError(`Peak channel data must use ${type.name}`);
    if (channel.length !== first.length) {
      throw new RangeError("Every peak channel must have the same number of pairs");
    }
  }
  return first.length / 2;
}

/** Splits values that run pixel by pixel, and within a pixel channel by channel. */
export function deinterleavePeakChannels(
  values: ArrayLike<number>,
  channelCount: number,
  pairCount: number,
  bits: PeakBits,
) {
  const type = peakChannelType(bits);
  // A pair is moved as one number of twice the width, which halves the work.
  const pairType = bits === 8 ? Int16Array : Int32Array;
  const pairs = new pairType(new type(values).buffer);
  return Array.from({ length: channelCount }, (_, channelIndex) => {
    const channel = new pairType(pairCount);
    for (let pixel = 0; pixel < pairCount; pixel++) {
      channel[pixel] = pairs[pixel * channelCount + channelIndex] ?? 0;
    }
    return new type(channel.buffer);
  });
}
