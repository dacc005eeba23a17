import type { GeneratedAudioProjectKind } from "./generated-audio";
import { hasExactKeys, isOneOf } from "./guards";
import { truncateCodePoints } from "./text";

// What a user can choose of an audiogram.

export const AUDIOGRAM_ASPECTS = ["square", "vertical", "landscape"] as const;
export type AudiogramAspect = (typeof AUDIOGRAM_ASPECTS)[number];

export const AUDIOGRAM_ASPECT_SPECS = {
  square: { width: 1080, height: 1080, label: "1:1" },
  vertical: { width: 1080, height: 1920, label: "9:16" },
  landscape: { width: 1920, height: 1080, label: "16:9" },
} as const satisfies Record<AudiogramAspect, unknown>;

/** In code points of the NFC form. */
export const AUDIOGRAM_TITLE_MAX_CHARACTERS = 80;
export const AUDIOGRAM_SUBTITLE_MAX_CHARACTERS = 120;

/** The ends of the background gradient, as "#rrggbb". Equal colours are a solid background. */
export interface AudiogramPalette {
  start: string;
  end: string;
}

export function isAudiogramAspect(value: unknown): value is AudiogramAspect {
  return isOneOf(value, AUDIOGRAM_ASPECTS);
}

export function isAudiogramColor(value: unknown): value is string {
  return typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value);
}

export function isAudiogramPalette(value: unknown): value is AudiogramPalette {
  return (
    hasExactKeys(value, ["start", "end"]) &&
    isAudiogramColor(value.start) &&
    isAudiogramColor(value.end)
  );
}

export function truncateAudiogramText(value: string, maximumCharacters: number) {
  return truncateCodePoints(value.normalize("NFC"), maximumCharacters);
}

/** A take without a label can't become an audiogram. */
export function audiogramBadgeLabel(kind: GeneratedAudioProjectKind, generationType?: unknown) {
  if (kind !== "tone") return KIND_BADGES[kind];
  if (generationType === "ringtone") return "Ringtone";
  return generationType === "alarm" ? "Alarm" : null;
}

const KIND_BADGES = { song: "Song", sample: "Sample", "sound-fx": "Sound FX" };
