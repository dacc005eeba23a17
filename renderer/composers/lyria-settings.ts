import { isOneOf } from "../../shared/guards";
import { LYRICS_MODES, type LyriaGenerationSettings, VOCAL_ARRANGEMENTS } from "../../shared/lyria";

/** Nothing has checked these in a draft, so what is no such setting takes its default. */
export function lyriaSettingsOf({
  targetDurationSeconds: seconds,
  vocalArrangement: arrangement,
  lyricsMode,
  lyricsText,
}: Partial<Record<keyof LyriaGenerationSettings, unknown>> = {}): LyriaGenerationSettings {
  return {
    targetDurationSeconds: typeof seconds === "number" ? seconds : null,
    vocalArrangement: isOneOf(arrangement, VOCAL_ARRANGEMENTS) ? arrangement : "accompanied",
    lyricsMode: isOneOf(lyricsMode, LYRICS_MODES) ? lyricsMode : "instrumental",
    lyricsText: typeof lyricsText === "string" ? lyricsText : "",
  };
}
