// A sound that a song follows. It is kept as a 16-bit WAV of one or two channels.

export const SONG_AUDIO_INPUT_SAMPLE_RATE_HZ = 44_100;
/** Of what the user chooses. The store itself takes anything from one second. */
export const SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS = 3;
export const SONG_AUDIO_INPUT_MAX_FRAMES = 380 * SONG_AUDIO_INPUT_SAMPLE_RATE_HZ;

export const SONG_AUDIO_INPUT_STRENGTH_MIN = 0.05;
export const SONG_AUDIO_INPUT_STRENGTH_MAX = 0.95;

/** Carries the ticket that comes with a chosen file's bytes, and goes back with the upload. */
export const IMPORT_TOKEN_HEADER = "X-Tolmira-Import-Token";

export interface SongAudioInputView {
  id: string;
  displayName: string;
  durationSeconds: number;
  sampleRateHz: number;
  channelCount: number;
  frameCount: number;
  /** Of the whole file. */
  byteLength: number;
  createdAt: string;
}

export function audioInputTooShortMessage(name: string) {
  return `${name} is too short. Audio inputs must be at least ${SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS} seconds long.`;
}
