// What the helper hears in a file. The music plays on the same thread, so it works in small pieces.
import { createHash } from "node:crypto";
import { setImmediate as nextTurn } from "node:timers/promises";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { type Mode, SCALES } from "../synthesis/harmony";
import { hzOfNote } from "../synthesis/signal";
import { type NamedFile, withCheckedFile } from "./checked-file";
import { Refusal } from "./refusal";

const RATE_HZ = 16_000;
const HEARD_SECONDS = 10;
const MAX_FILE_BYTES = 100 * 1024 * 1024;
const SEGMENT_FRAMES = 4000;
const HOP_FRAMES = 160;
// Without this list, a playlist that calls itself a WAV file makes ffmpeg read other files.
const FORMATS = "wav,aiff,caf,mp3,mov,aac,flac";

export interface Listening {
  key: { tonic: number; mode: Mode };
  /** The strongest pitch class of each quarter second. */
  contour: number[];
  centroidHz: number;
  /** Undefined for a sound without a beat. */
  pulseBpm: number | undefined;
  fingerprint: string;
}

const USES = {
  prompt: {
    minimumSeconds: 0.25,
    invalid: "invalid_audio_prompt",
    tooLarge: "audio_prompt_too_large",
    undecodable: "audio_prompt_decode_failed",
    tooShort: "audio_prompt_decode_failed",
  },
  prefill: {
    minimumSeconds: 2,
    invalid: "prefill_failed",
    tooLarge: "prefill_failed",
    undecodable: "prefill_decode_failed",
    tooShort: "prefill_audio_too_short",
  },
};

export async function listenTo(file: NamedFile, use: keyof typeof USES): Promise<Listening> {
  const { minimumSeconds, invalid, tooLarge, undecodable, tooShort } = USES[use];
  const bytes = await withCheckedFile(
    file,
    { missing: invalid, changed: invalid },
    ({ fd }, byteSize) => {
      if (byteSize > MAX_FILE_BYTES) throw new Refusal(tooLarge);
      const input = ["-format_whitelist", FORMATS, "-i", "file:/dev/fd/3"];
      const output = [
        "-t",
        `${HEARD_SECONDS}`,
        "-vn",
        "-ac",
        "1",
        "-ar",
        `${RATE_HZ}`,
        "-f",
        "s16le",
        "pipe:1",
      ];
      return runFfmpeg([...input, ...output], { descriptor: fd }).catch(() => {
        throw new Refusal(undecodable);
      });
    },
  );
  const samples = new Int16Array(new Uint8Array(bytes).buffer, 0, bytes.length >> 1);
  if (samples.length < minimumSeconds * RATE_HZ) throw new Refusal(tooShort);

  const chromas: number[][] = [];
  const motions: Motion[] = [];
  const peaks: number[] = [];
  for (let start = 0; start + SEGMENT_FRAMES <= samples.length; start += SEGMENT_FRAMES) {
    const segment = samples.subarray(start, start + SEGMENT_FRAMES);
    chromas.push(await chromaOf(segment));
    motions.push(motionOf(segment));
    peaks.push(...peaksOf(segment));
  }
  return {
    key: keyOf(chromas),
    contour: chromas.map((chroma) => chroma.indexOf(Math.max(...chroma))),
    centroidHz: centroidOf(motions),
    pulseBpm: await pulseOf(peaks),
    fingerprint: createHash("sha256").update(bytes).digest("hex"),
  };
}

/** How strong each pitch class is, over five octaves. One Goertzel filter a note. */
async function chromaOf(samples: Int16Array) {
  const chroma = Array<number>(12).fill(0);
  for (let note = 36; note < 96; note++) {
    if (note % 6 === 0) await nextTurn();
    const turn = 2 * Math.cos((2 * Math.PI * hzOfNote(note)) / RATE_HZ);
    let last = 0;
    let beforeLast = 0;
    for (let frame = 0; frame < samples.length; frame++) {
      const next = (samples[frame] as number) + turn * last - beforeLast;
      beforeLast = last;
      last = next;
    }
    const power = last ** 2 + beforeLast ** 2 - turn * last * beforeLast;
    chroma[note % 12] = (chroma[note % 12] ?? 0) + Math.sqrt(Math.max(0, power));
  }
  return chroma;
}

function keyOf(chromas: number[][]): Listening["key"] {
  const importance = [3, 1, 2, 1, 2, 1, 1];
  const strength = (pitchClass: number) =>
    chromas.reduce((sum, chroma) => sum + (chroma[pitchClass % 12] ?? 0), 0);
  const fit = ({ tonic, mode }: Listening["key"]) =>
    SCALES[mode].reduce(
      (sum, interval, step) => sum + strength(tonic + interval) * (importance[step] ?? 0),
      0,
    );
  const keys = (["major", "minor"] as const).flatMap((mode) =>
    Array.from({ length: 12 }, (_, tonic) => ({ tonic, mode })),
  );
  return keys.reduce((best, key) => (fit(key) > fit(best) ? key : best));
}

/** The sums of the squares of the samples, and of the steps between them. */
type Motion = Record<"level" | "change", number>;

function motionOf(samples: Int16Array): Motion {
  let level = 0;
  let change = 0;
  for (let frame = 1; frame < samples.length; frame++) {
    const sample = samples[frame] as number;
    level += sample ** 2;
    change += (sample - (samples[frame - 1] as number)) ** 2;
  }
  return { level, change };
}

/** The frequency of the sine that moves as fast as this sound does. */
function centroidOf(motions: Motion[]) {
  const total = (what: keyof Motion) => motions.reduce((sum, motion) => sum + motion[what], 0);
  const radiansPerFrame = Math.sqrt(total("change") / (total("level") + 1));
  return Math.max(50, (radiansPerFrame * RATE_HZ) / (2 * Math.PI));
}

function peaksOf(samples: Int16Array) {
  return Array.from({ length: samples.length / HOP_FRAMES }, (_, hop) =>
    samples
      .subarray(hop * HOP_FRAMES, (hop + 1) * HOP_FRAMES)
      .reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0),
  );
}

/** The tempo at which the rises in loudness repeat best. */
async function pulseOf(peaks: number[]) {
  await nextTurn();
  // A steady low note wobbles from hop to hop, so a rise must top the last three clearly.
  const onsets = peaks.map((peak, hop) =>
    Math.max(0, peak - 1.2 * Math.max(0, ...peaks.slice(Math.max(0, hop - 3), hop))),
  );
  const rises = onsets.map((onset, hop) => onset + (onsets[hop - 1] ?? 0));
  const likeness = (lag: number) =>
    rises.reduce((sum, rise, hop) => sum + rise * (rises[hop + lag] ?? 0), 0);

  const hopsPerMinute = (60 * RATE_HZ) / HOP_FRAMES;
  let best = { lag: 0, likeness: 0.2 * likeness(0) };
  for (let lag = Math.ceil(hopsPerMinute / 170); lag <= hopsPerMinute / 70; lag++) {
    await nextTurn();
    const found = { lag, likeness: likeness(lag) };
    if (found.likeness > best.likeness) best = found;
  }
  return best.lag > 0 ? hopsPerMinute / best.lag : undefined;
}
