import {
  SONG_AUDIO_INPUT_SAMPLE_RATE_HZ as RATE_HZ,
  SONG_AUDIO_INPUT_MAX_FRAMES,
  SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS,
} from "../../../../shared/kinds/song-audio-inputs";
import { encodePcm16Wav } from "./pcm16-wave";

export class SongAudioInputTooShortError extends Error {
  override name = "SongAudioInputTooShortError";

  constructor() {
    super(`Audio inputs must be at least ${SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS} seconds long`);
  }
}

/** The decoder takes a file whole, and half an hour of it fills more than 600 MB. */
const MAX_SOURCE_SECONDS = 30 * 60;
const DURATION_WAIT_MS = 10_000;

/** Any sound that the browser can read, as the WAV that the host stores. */
export async function decodeSongAudioInputWav(source: Blob) {
  const seconds = await declaredSeconds(source);
  if (seconds > MAX_SOURCE_SECONDS) throw new Error("The sound is too long");

  let audio = await new OfflineAudioContext(1, 1, RATE_HZ).decodeAudioData(
    await source.arrayBuffer(),
  );
  // Resampling can lose the last frame, which would make three seconds too short.
  const length = audio.length + (Math.round(seconds * RATE_HZ) === audio.length + 1 ? 1 : 0);
  if (length < SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS * RATE_HZ)
    throw new SongAudioInputTooShortError();
  const frameCount = Math.min(length, SONG_AUDIO_INPUT_MAX_FRAMES);
  if (audio.numberOfChannels > 2) audio = await mixDown(audio, frameCount);
  const channels = Array.from({ length: audio.numberOfChannels }, (_, index) =>
    audio.getChannelData(index),
  );
  return encodePcm16Wav(channels, RATE_HZ, frameCount);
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
