/*
 * Picks the two colours of a waveform card from its theme, its kind of audio and the light or dark
 * mode, and hands them to the view. The played part is solid where the theme gives a colour for
 * that, and otherwise a gradient.
 */
import type { AppThemeId } from "../../../shared/app-theme";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { getThemeMode } from "../../../shared/themes/registry";
import { solidWaveformColor, waveformGradientStops } from "../../theme/waveform-gradients";
import { devicePixelWidth, type WaveformColors, type WaveformView } from "./waveform-view";

/** A gradient is as wide as the element, so call this again when the element is resized. */
export function applyWaveformTheme(
  waveform: WaveformView,
  ...look: Parameters<typeof waveformCardColors>
) {
  waveform.setColors(waveformCardColors(...look));
}

function waveformCardColors(
  element: HTMLElement,
  kind: GeneratedAudioProjectKind,
  themeId: AppThemeId,
  dark: boolean,
): WaveformColors {
  return {
    waveColor: getThemeMode(themeId, dark).cardWaveform,
    progressColor: solidWaveformColor(kind, themeId, dark) ?? gradientAcross(element, kind),
  };
}

/**
 * Shared by every gradient made here; after a null the next call asks for a context again.
 */
let gradientMaker: CanvasRenderingContext2D | null | undefined;

function gradientAcross(element: HTMLElement, kind: GeneratedAudioProjectKind) {
  const stops = waveformGradientStops(kind);
  gradientMaker ??= document.createElement("canvas").getContext("2d");
  // Device pixels, as in the view's canvas: 100 CSS pixels at a ratio of 2 make 200.
  const gradient = gradientMaker?.createLinearGradient(0, 0, devicePixelWidth(element), 0);
  for (const { offset, color } of stops) gradient?.addColorStop(offset, color);
  return gradient ?? stops[0].color;
}
