import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";

/** The kinds in the order in which both sorts of collection show them. */
export const COLLECTED_KINDS = ["song", "sample", "sound-fx", "tone"] as const;

export const KIND_PLURAL_LABELS = {
  song: "Songs",
  sample: "Samples",
  "sound-fx": "Sound FX",
  tone: "Tones",
} satisfies Record<GeneratedAudioProjectKind, string>;
