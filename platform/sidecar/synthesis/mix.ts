import { createPcm16WaveHeader, WAVE_HEADER_BYTES } from "../../../shared/wave-header";
import { type Clip, SAMPLE_RATE_HZ } from "./clip";
import type { SourceAudio } from "./source-audio";

const PEAK_LEVEL = 0.85;
const ROOM_ECHOES_SECONDS = [0.0297, 0.0411, 0.0533, 0.0677];

/** The stereo result. In a loop, whatever rings past the end comes back in at the beginning. */
export class Mix {
  readonly #channels: [Float32Array, Float32Array];
  readonly #frames: number;
  #reportedShare = 0;

  constructor(
    readonly seconds: number,
    readonly isLoop: boolean,
    private readonly onProgress: (share: number) => void = () => {},
  ) {
    this.#frames = Math.max(1, Math.round(seconds * SAMPLE_RATE_HZ));
    this.#channels = [new Float32Array(this.#frames), new Float32Array(this.#frames)];
  }

  /** `pan` runs from -1, left, to 1, right. What starts after the end is left out. */
  add(startSeconds: number, sound: Clip, gain = 1, pan = 0) {
    for (const [side, channel] of this.#channels.entries()) {
      this.#addTo(
        channel,
        startSeconds,
        sound,
        gain * Math.sqrt((1 + (side === 0 ? -pan : pan)) / 2),
      );
    }
  }

  place(startSeconds: number, part: Mix) {
    this.#addTo(this.#channels[0], startSeconds, part.#channels[0], 1);
    this.#addTo(this.#channels[1], startSeconds, part.#channels[1], 1);
  }

  /** Lays the source under the whole length, again and again. */
  addSource({ samples, channelCount, sampleRateHz, levelDb }: SourceAudio) {
    const gain =
      (10 ** (levelDb / 20) * loudness(this.#channels[0])) / Math.max(1, loudness(samples));
    const sourceFrames = Math.floor(samples.length / channelCount);
    const stride = sampleRateHz / SAMPLE_RATE_HZ;
    for (const [side, channel] of this.#channels.entries()) {
      for (let frame = 0; frame < this.#frames; frame++) {
        const at =
          (Math.floor(frame * stride) % sourceFrames) * channelCount + (side % channelCount);
        channel[frame] = (channel[frame] as number) + (samples[at] as number) * gain;
      }
    }
  }

  /** A few dulled echoes that feed back, a little different on each side. */
  addRoom(amount: number) {
    const feedback = 0.6 + amount;
    const dry = new Float32Array(this.#frames);
    for (const [side, channel] of this.#channels.entries()) {
      dry.set(channel);
      for (const echoSeconds of ROOM_ECHOES_SECONDS) {
        const line = new Float32Array(Math.round(echoSeconds * (1 + 0.07 * side) * SAMPLE_RATE_HZ));
        // A loop's room already rings with its end when it begins.
        const leadIn = this.isLoop ? 4 * SAMPLE_RATE_HZ : 0;
        let frame = (this.#frames - (leadIn % this.#frames)) % this.#frames;
        let dulled = 0;
        for (let step = -leadIn, slot = 0; step < this.#frames; step++) {
          dulled += 0.4 * ((line[slot] as number) - dulled);
          line[slot] = (dry[frame] as number) + dulled * feedback;
          if (step >= 0) channel[frame] = (channel[frame] as number) + dulled * amount * 0.5;
          if (++slot === line.length) slot = 0;
          if (++frame === this.#frames) frame = 0;
        }
      }
      this.#report(0.9 + 0.05 * side);
    }
  }

  /** 16-bit stereo PCM, brought to a common level. What doesn't loop fades to silence. */
  toWave(): Buffer {
    let peak = 1e-6;
    for (const channel of this.#channels) {
      for (let frame = 0; frame < this.#frames; frame++)
        peak = Math.max(peak, Math.abs(channel[frame] as number));
    }
    const scale = (PEAK_LEVEL * 32_767) / peak;
    const fadeFrames = Math.min(0.4 * SAMPLE_RATE_HZ, this.#frames / 8);
    const wave = Buffer.alloc(WAVE_HEADER_BYTES + this.#frames * 4);
    wave.set(createPcm16WaveHeader(SAMPLE_RATE_HZ, 2, this.#frames));
    const samples = new Int16Array(
      wave.buffer,
      wave.byteOffset + WAVE_HEADER_BYTES,
      this.#frames * 2,
    );
    for (const [side, channel] of this.#channels.entries()) {
      for (let frame = 0; frame < this.#frames; frame++) {
        const fade = this.isLoop ? 1 : Math.min(1, (this.#frames - 1 - frame) / fadeFrames);
        samples[2 * frame + side] = Math.round((channel[frame] as number) * scale * fade);
      }
    }
    return wave;
  }

  #addTo(channel: Float32Array, startSeconds: number, sound: Clip, level: number) {
    const start = Math.round(startSeconds * SAMPLE_RATE_HZ);
    if (start >= this.#frames) return;
    const length = this.isLoop ? sound.length : Math.min(sound.length, this.#frames - start);
    for (let index = 0, frame = start; index < length; index++, frame++) {
      if (frame === this.#frames) frame = 0;
      channel[frame] = (channel[frame] as number) + (sound[index] as number) * level;
    }
    this.#report((0.8 * start) / this.#frames);
  }

  #report(share: number) {
    if (share < this.#reportedShare + 0.04) return;
    this.#reportedShare = share;
    this.onProgress(share);
  }
}

/** The root of the mean square. */
function loudness(samples: Float32Array | Int16Array) {
  let sum = 0;
  for (let index = 0; index < samples.length; index++) sum += (samples[index] as number) ** 2;
  return Math.sqrt(sum / samples.length);
}
