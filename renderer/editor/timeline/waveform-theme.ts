/*
 * Gathers the colours of a waveform timeline from the mode, the kind of audio and the app theme.
 * Surfaces, border and text come from the theme's editor palette, while the wave and playhead
 * depend on the kind too. Both ask for a solid colour first and fall back to the kind's gradient,
 * so the playhead matches its wave either way.
 */
import { type AppThemeId, DEFAULT_APP_THEME } from "../../../shared/app-theme";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { getThemeMode } from "../../../shared/themes/registry";
import { solidWaveformColor, waveformGradientStops } from "../../theme/waveform-gradients";

export interface GeneratedAudioWaveformTheme {
  /** One colour, or the stops of a gradient from the audio's start to its end. */
  waveFillColor: string | readonly { offset: number; color: string }[];
  /** Lies over the part that has been played. */
  waveProgressColor: string;
  playheadColor: string;
  clipHeaderBackgroundColor: string;
  backgroundColor: string;
  borderColor: string;
  textColor: string;
  textColorMuted: string;
}

export function generatedAudioWaveformTheme(
  dark: boolean,
  kind: GeneratedAudioProjectKind,
  themeId: AppThemeId = DEFAULT_APP_THEME,
): GeneratedAudioWaveformTheme {
  const { surface, raisedSurface, border, text, mutedText } = getThemeMode(themeId, dark).editor;
  return {
    waveFillColor: solidWaveformColor(kind, themeId, dark) ?? waveformGradientStops(kind),
    waveProgressColor: dark ? "rgba(255, 255, 255, 0.16)" : "rgba(0, 0, 0, 0.10)",
    playheadColor: ownerAccentColor(kind, themeId, dark),
    clipHeaderBackgroundColor: raisedSurface,
    backgroundColor: surface,
    borderColor: border,
    textColor: text,
    textColorMuted: mutedText,
  };
}

function ownerAccentColor(
  kind: GeneratedAudioProjectKind,
  themeId: AppThemeId = DEFAULT_APP_THEME,
  dark = false,
) {
  // A playhead has a single colour, so where the wave is a gradient it takes the colour of the
  // first stop.
  return solidWaveformColor(kind, themeId, dark) ?? waveformGradientStops(kind)[0].color;
}
