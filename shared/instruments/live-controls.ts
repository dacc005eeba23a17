export const LIVE_MODEL_IDS = ["magenta-realtime-2-small", "magenta-realtime-2-base"] as const;
export type LiveModelId = (typeof LIVE_MODEL_IDS)[number];

/** In "jam" a band follows the held notes; in "solo" only they sound. */
export const LIVE_MODES = ["jam", "solo"] as const;
export type LiveMode = (typeof LIVE_MODES)[number];

export const VOREL_MIX_MODES = ["list", "surface"] as const;
export type VorelMixMode = (typeof VOREL_MIX_MODES)[number];

export const LIVE_TRANSPORTS = ["playing", "paused"] as const;
export type LiveTransport = (typeof LIVE_TRANSPORTS)[number];

export const LIVE_BUFFER_FRAMES = [2048, 4096, 8192] as const;
export type LiveBufferFrames = (typeof LIVE_BUFFER_FRAMES)[number];

export interface LiveControls {
  temperature: number;
  topK: number;
  promptStrength: number;
  noteStrength: number;
  drumStrength: number;
  drumless: boolean;
  volumeDb: number;
  muted: boolean;
  bufferFrames: LiveBufferFrames;
  autoStrumEnabled: boolean;
}

export interface VorelLiveControls extends LiveControls {
  midiGateEnabled: boolean;
}

/** Both ends are included. */
export const LIVE_CONTROL_RANGES = {
  temperature: { min: 0, max: 3 },
  topK: { min: 1, max: 1024 },
  promptStrength: { min: 0, max: 5 },
  noteStrength: { min: 0, max: 5 },
  drumStrength: { min: 0, max: 5 },
  volumeDb: { min: -60, max: 0 },
} as const;

export const DEFAULT_LIVE_CONTROLS: Readonly<LiveControls> = {
  temperature: 1.1,
  topK: 50,
  promptStrength: 1.6,
  noteStrength: 2.4,
  drumStrength: 4,
  drumless: false,
  volumeDb: 0,
  muted: false,
  bufferFrames: 4096,
  autoStrumEnabled: true,
};

/** A Collider session runs with these, whatever it is sent. */
export const COLLIDER_FIXED_CONTROLS = {
  promptStrength: 5,
  noteStrength: 0,
  drumStrength: 4,
  autoStrumEnabled: false,
} as const satisfies Partial<LiveControls>;
