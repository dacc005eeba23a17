/*
 * Turns an unknown value into a typed audiogram request or throws at the first field that fails.
 * The variation's identity is checked by the parser shared with plain audio exports, and both
 * texts go through one helper that returns them normalized.
 */
import {
  AUDIOGRAM_SUBTITLE_MAX_CHARACTERS,
  AUDIOGRAM_TITLE_MAX_CHARACTERS,
  isAudiogramAspect,
  isAudiogramPalette,
} from "../../../shared/audiogram-design";
import type { AudiogramExportRequest } from "../../../shared/exports";
import { hasExactKeys } from "../../../shared/guards";
import { codePointLength } from "../../../shared/text";
import { parseExportedVariation, VARIATION_KEYS } from "../export-requests";
import { AUDIOGRAM_WORDING } from "../wording";

export function parseAudiogramExportRequest(value: unknown): AudiogramExportRequest {
  if (!hasExactKeys(value, [...VARIATION_KEYS, "aspect", "palette", "title", "subtitle"])) {
    throw new Error("Audiogram export request is invalid");
  }
  const variation = parseExportedVariation(value, AUDIOGRAM_WORDING);
  const { aspect, palette } = value;
  if (!isAudiogramAspect(aspect)) throw new Error("Audiogram aspect is invalid");
  if (!isAudiogramPalette(palette)) throw new Error("Audiogram palette is invalid");
  const title = parseAudiogramText(value.title, "title", AUDIOGRAM_TITLE_MAX_CHARACTERS);
  // Tests a trimmed copy only; a title that passes keeps its outer spaces. An empty subtitle is
  // allowed.
  if (!title.trim()) throw new Error("Audiogram title is required");
  // The palette is rebuilt from its two fields, so no other property of the input travels on.
  return {
    ...variation,
    aspect,
    palette: { start: palette.start, end: palette.end },
    title,
    subtitle: parseAudiogramText(value.subtitle, "subtitle", AUDIOGRAM_SUBTITLE_MAX_CHARACTERS),
  };
}

function parseAudiogramText(value: unknown, label: string, maximum: number) {
  // Composed first, so that "e" plus a combining accent counts as one character against the limit.
  const text = typeof value === "string" ? value.normalize("NFC") : null;
  // Control characters include tabs and line breaks. With the u flag, Cs matches only unpaired
  // surrogates, so ordinary emoji pass.
  if (text === null || /[\p{Cc}\p{Cs}]/u.test(text) || codePointLength(text) > maximum) {
    throw new Error(`Audiogram ${label} is invalid`);
  }
  return text;
}
