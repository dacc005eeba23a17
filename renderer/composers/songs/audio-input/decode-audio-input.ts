import {
  SONG_AUDIO_INPUT_SAMPLE_RATE_HZ as RATE_HZ,
  SONG_AUDIO_INPUT_MAX_FRAMES,
  SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS,
} from "../../../../shared/kinds/song-audio-inputs";
import { createPcm16WaveHeader, WAVE_HEADER_BYTES } from "../../../../shared/wave-header";
import { encodePcm16Wav } from "./pcm16-wave";
import { readSourceWave, type SourceWave } from "./source-wave";

export class SongAudioInputTooShortError extends Error {
  override name = "SongAudioInputTooShortError";

  constructor() {
    super(`Audio inputs must be at least ${SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS} seconds long`);
  }
}

/** The decoder takes a file whole, and half an hour of it fills more than 600 MB. */
const MAX_SOURCE_SECONDS = 30 * 60;
const DURATION_WAIT_MS = 10_000;
const PIECE_SECONDS = 15;
/** Decoded on both sides of a piece and dropped, so that resampling leaves no seam. */
const MARGIN_SECONDS = 1;

/** Any sound that the browser can read, as the WAV that the host stores. */
export async function decodeSongAudioInputWav(source: Blob) {
  const wave = await readSourceWave(source);
  const seconds = wave ? wave.frameCount / wave.sampleRateHz : await declaredSeconds(source);
  if (seconds > MAX_SOURCE_SECONDS) throw new Error("The sound is too long");
  return wave ? convertInPieces(wave) : convertWhole(source, seconds);
}

/** The page stands still while the decoder hands over its result: the more of it, the longer. */
async function convertInPieces({ frameCount: sourceFrames, sampleRateHz, excerpt }: SourceWave) {
  const frameCount = framesToKeep(Math.ceil((sourceFrames * RATE_HZ) / sampleRateHz));
  const parts: BlobPart[] = [];
  for (let second = 0; second * RATE_HZ < frameCount; second += PIECE_SECONDS) {
    const from = Math.max(0, second - MARGIN_SECONDS);
    const audio = await decode(excerpt(from, second + PIECE_SECONDS + MARGIN_SECONDS));
    const channels = await atMostTwoChannels(audio, audio.length);
    const piece = await encodePcm16Wav(
      channels.map((channel) => channel.subarray((second - from) * RATE_HZ)),
      RATE_HZ,
      Math.min(PIECE_SECONDS * RATE_HZ, frameCount - second * RATE_HZ),
    );
    if (second === 0) parts.push(createPcm16WaveHeader(RATE_HZ, channels.length, frameCount));
    parts.push(piece.slice(WAVE_HEADER_BYTES));
  }
  return new Blob(parts, { type: "audio/wav" });
}

async function convertWhole(source: Blob, seconds: number) {
  const audio = await decode(source);
  // Resampling can lose the last frame, which would make three seconds too short.
  const lostFrames = Math.round(seconds * RATE_HZ) === audio.length + 1 ? 1 : 0;
  const frameCount = framesToKeep(audio.length + lostFrames);
  return encodePcm16Wav(await atMostTwoChannels(audio, frameCount), RATE_HZ, frameCount);
}

function framesToKeep(frameCount: number) {
  if (frameCount < SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS * RATE_HZ) {
    throw new SongAudioInputTooShortError();
  }
  return Math.min(frameCount, SONG_AUDIO_INPUT_MAX_FRAMES);
}

async function decode(source: Blob) {
  return new OfflineAudioContext(1, 1, RATE_HZ).decodeAudioData(await source.arrayBuffer());
}

async function atMostTwoChannels(decoded: AudioBuffer, frameCount: number) {
  const audio = decoded.numberOfChannels > 2 ? await mixDown(decoded, frameCount) : decoded;
  return Array.from({ length: audio.numberOfChannels }, (_, index) => audio.getChannelData(index));
}

/** Zero when the file doesn't tell: then the decoder is the judge. */
function declaredSeconds(source: Blob) {
  const audio = new Audio();
  const url = URL.createObjectURL(source);
  let timer: ReturnType<typeof setTimeout>;
  return new Promise<number>((resolve) => {
    audio.onloadedmetadata = () => resolve(Number.isFinite(audio.duration) ? audio.duration : 0);
    audio.onerror = () => resolve(0);
    timer = setTimeout(resolve, DURATION_WAIT_MS, 0);
    audio.preload = "metadata";
    audio.src = url;
  }).finally(() => {
    clearTimeout(timer);
    audio.removeAttribute("src");
    audio.load();
    URL.revokeObjectURL(url);
  });
}

function mixDown(buffer: AudioBuffer, frameCount: number) {
  const context = new OfflineAudioContext(2, frameCount, RATE_HZ);
  const player = new AudioBufferSourceNode(context, { buffer });
  player.connect(context.destination);
  player.start();
  return context.startRendering();
}
