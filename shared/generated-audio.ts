import { isOneOf } from "./guards";

export const GENERATED_AUDIO_PROJECT_KINDS = ["sample", "sound-fx", "tone", "song"] as const;
export type GeneratedAudioProjectKind = (typeof GENERATED_AUDIO_PROJECT_KINDS)[number];

export function isGeneratedAudioProjectKind(value: unknown): value is GeneratedAudioProjectKind {
  return isOneOf(value, GENERATED_AUDIO_PROJECT_KINDS);
}

/** How a kind is called inside sentences and titles. */
export const GENERATED_AUDIO_LABELS = {
  sample: "Sample",
  "sound-fx": "Sound FX",
  tone: "Tone",
  song: "Song",
} as const satisfies Record<GeneratedAudioProjectKind, string>;

/** A kind's name in paths: `/api/<collection>`, and `generations/<collection>` in the library. */
export const GENERATED_AUDIO_COLLECTIONS = {
  sample: "samples",
  "sound-fx": "sound-fx",
  tone: "tones",
  song: "songs",
} as const satisfies Record<GeneratedAudioProjectKind, string>;
export type GeneratedAudioCollection =
  (typeof GENERATED_AUDIO_COLLECTIONS)[GeneratedAudioProjectKind];

/** The member under which `GET /api/<collection>` answers the library list. */
export const GENERATED_AUDIO_LIST_KEYS = {
  sample: "samples",
  "sound-fx": "soundFx",
  tone: "tones",
  song: "songs",
} as const satisfies Record<GeneratedAudioProjectKind, string>;

/** In code points, like the two limits below. */
export const MAX_TITLE_LENGTH = 160;
export const MAX_TAG_NAME_LENGTH = 32;
export const MAX_PROJECT_TAGS = 5;

export interface GeneratedAudioTagRef {
  id: string;
  name: string;
}

export interface GeneratedAudioTagView extends GeneratedAudioTagRef {
  /** How many projects carry the tag. */
  usageCount: number;
  createdAt: string;
}
