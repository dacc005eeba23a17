import { clamp } from "../clamp";
import {
  copyPeakChannel,
  createPeakChannel,
  type PeakBits,
  type PeakChannel,
  requirePeakBits,
  validatePeakChannelData,
} from "./peak-channels";
import {
  requireNonNegativeSafeInteger,
  requirePositiveSafeInteger,
  safeIntegerProduct,
} from "./safe-integers";

export interface PeakStoreInit {
  sampleRate: number;
  sourceFrameCount: number;
  samplesPerPixel: number;
  bits: number;
  data: readonly PeakChannel[];
  viewStartFrame?: number;
  viewEndFrame?: number;
  dataStartFrame?: number;
}

interface PeakData {
  length: number;
  data: PeakChannel[];
  bits: PeakBits;
}

/**
 * The peaks of a window of source frames. Immutable: arrays are copied on the way in and out.
 * The view is exact to the frame, while the data keeps the whole pixels around it.
 *
 * `sample_rate`, `scale`, `min_array` and their like are spelled as timeline views expect them.
 */
export class PeakStore {
  readonly sample_rate: number;
  readonly sourceFrameCount: number;
  /** Source frames per pixel. */
  readonly scale: number;
  readonly bits: PeakBits;
  readonly channels: number;
  /** Pixels per channel. */
  readonly length: number;
  readonly viewStartFrame: number;
  readonly viewEndFrame: number;
  /** Where pixel 0 starts. */
  readonly dataStartFrame: number;
  readonly #data: readonly PeakChannel[];

  constructor({
    sampleRate,
    sourceFrameCount,
    samplesPerPixel,
    bits,
    data,
    viewStartFrame = 0,
    viewEndFrame = sourceFrameCount,
    dataStartFrame = viewStartFrame,
  }: PeakStoreInit) {
    requirePositiveSafeInteger(sampleRate, "sampleRate");
    requireNonNegativeSafeInteger(sourceFrameCount, "sourceFrameCount");
    requirePositiveSafeInteger(samplesPerPixel, "samplesPerPixel");
    requirePeakBits(bits);
    const pairCount = validatePeakChannelData(data, bits);
    requireNonNegativeSafeInteger(viewStartFrame, "viewStartFrame");
    requireNonNegativeSafeInteger(viewEndFrame, "viewEndFrame");
    requireNonNegativeSafeInteger(dataStartFrame, "dataStartFrame");
    if (viewStartFrame > viewEndFrame || viewEndFrame > sourceFrameCount) {
      throw new RangeError("Peak view must be contained within the source frame range");
    }
    if (dataStartFrame > viewStartFrame) {
      throw new RangeError("Peak data must start at or before the view");
    }
    const isEmpty = viewStartFrame === viewEndFrame;
    if (isEmpty && pairCount > 0) throw new RangeError("An empty peak view cannot contain data");
    if (!isEmpty && pairCount === 0) throw new RangeError("A non-empty peak view requires data");
    const coverage = safeIntegerProduct([pairCount, samplesPerPixel], "Peak data frame coverage");
    if (dataStartFrame + coverage < viewEndFrame) {
      throw new RangeError("Peak data does not cover the complete view");
    }

    this.sample_rate = sampleRate;
    this.sourceFrameCount = sourceFrameCount;
    this.scale = samplesPerPixel;
    this.bits = bits;
    this.channels = data.length;
    this.length = pairCount;
    this.viewStartFrame = viewStartFrame;
    this.viewEndFrame = viewEndFrame;
    this.dataStartFrame = dataStartFrame;
    this.#data = Object.freeze(data.map(copyPeakChannel));
  }

  /** Seconds of the view. */
  get duration() {
    return (this.viewEndFrame - this.viewStartFrame) / this.sample_rate;
  }

  channel(index: number) {
    const pairs = this.#channelAt(index);
    const every = (offset: number) =>
      Array.from({ length: this.length }, (_, pixel) => pairs[pixel * 2 + offset] ?? 0);
    return { min_array: () => every(0), max_array: () => every(1) };
  }

  copyChannelData(index: number) {
    return copyPeakChannel(this.#channelAt(index));
  }

  toPeakData(mono = false): PeakData {
    const data = mono && this.channels > 1 ? [this.#mixDown()] : this.#data.map(copyPeakChannel);
    return { length: this.length, data, bits: this.bits };
  }

  sliceFrames(startFrame: number, endFrame: number) {
    requireNonNegativeSafeInteger(startFrame, "startFrame");
    requireNonNegativeSafeInteger(endFrame, "endFrame");
    if (startFrame >= endFrame) {
      throw new RangeError("Peak slice must contain at least one source frame");
    }
    const viewStartFrame = clamp(startFrame, this.viewStartFrame, this.viewEndFrame);
    const viewEndFrame = clamp(endFrame, viewStartFrame, this.viewEndFrame);
    if (viewStartFrame === viewEndFrame) {
      const data = this.#data.map(() => createPeakChannel(this.bits, 0));
      return this.#derive({ data, viewStartFrame, viewEndFrame });
    }
    const { first, end } = this.#pixelsCovering(viewStartFrame, viewEndFrame);
    return this.#derive({
      data: this.#data.map((pairs) => pairs.subarray(first * 2, end * 2)),
      viewStartFrame,
      viewEndFrame,
      dataStartFrame: this.dataStartFrame + first * this.scale,
    });
  }

  slice(range: { startTime: number; endTime: number } | { startIndex: number; endIndex: number }) {
    if ("startTime" in range) {
      if (!Number.isFinite(range.startTime) || !Number.isFinite(range.endTime)) {
        throw new RangeError("Peak slice times must be finite");
      }
      return this.sliceFrames(
        Math.floor(range.startTime * this.sample_rate),
        Math.ceil(range.endTime * this.sample_rate),
      );
    }
    const { startIndex, endIndex } = range;
    requireNonNegativeSafeInteger(startIndex, "startIndex");
    requireNonNegativeSafeInteger(endIndex, "endIndex");
    if (startIndex >= endIndex || endIndex > this.length) {
      throw new RangeError("Peak slice indices are out of range");
    }
    return this.sliceFrames(
      this.dataStartFrame + startIndex * this.scale,
      Math.min(this.viewEndFrame, this.dataStartFrame + endIndex * this.scale),
    );
  }

  resample(target: { scale: number; width?: number } | { scale?: undefined; width: number }) {
    const { viewStartFrame, viewEndFrame } = this;
    const frameCount = viewEndFrame - viewStartFrame;
    if (target.width !== undefined) requirePositiveSafeInteger(target.width, "width");
    const scale = target.scale ?? Math.max(1, Math.ceil(frameCount / Number(target.width)));
    requirePositiveSafeInteger(scale, "scale");
    if (scale < this.scale) throw new RangeError("PeakStore can only resample to a coarser scale");
    if (scale === this.scale) return this;

    const pixelCount = Math.ceil(frameCount / scale);
    const data = this.#data.map((pairs) => {
      const coarse = createPeakChannel(this.bits, pixelCount * 2);
      for (let pixel = 0; pixel < pixelCount; pixel++) {
        const from = viewStartFrame + pixel * scale;
        const { first, end } = this.#pixelsCovering(from, Math.min(viewEndFrame, from + scale));
        let least = pairs[first * 2] ?? 0;
        let greatest = pairs[first * 2 + 1] ?? 0;
        for (let source = first + 1; source < end; source++) {
          least = Math.min(least, pairs[source * 2] ?? 0);
          greatest = Math.max(greatest, pairs[source * 2 + 1] ?? 0);
        }
        coarse[pixel * 2] = least;
        coarse[pixel * 2 + 1] = greatest;
      }
      return coarse;
    });
    return this.#derive({ data, samplesPerPixel: scale, viewStartFrame, viewEndFrame });
  }

  #channelAt(index: number) {
    const pairs = this.#data[index];
    if (!pairs) throw new RangeError(`Channel index ${index} is out of range`);
    return pairs;
  }

  #pixelsCovering(startFrame: number, endFrame: number) {
    return {
      first: Math.max(0, Math.floor((startFrame - this.dataStartFrame) / this.scale)),
      end: Math.min(this.length, Math.ceil((endFrame - this.dataStartFrame) / this.scale)),
    };
  }

  #mixDown() {
    return createPeakChannel(this.bits, this.length * 2).map((_, index) =>
      this.#data.reduce((sum, pairs) => sum + (pairs[index] ?? 0) / this.channels, 0),
    );
  }

  #derive(changes: Partial<PeakStoreInit> & Pick<PeakStoreInit, "data">) {
    return new PeakStore({
      sampleRate: this.sample_rate,
      sourceFrameCount: this.sourceFrameCount,
      samplesPerPixel: this.scale,
      bits: this.bits,
      ...changes,
    });
  }
}
