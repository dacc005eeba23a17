import type { AppThemeId } from "../../shared/app-theme";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { PRODUCT_AREA_GRADIENT_COLORS } from "../../shared/product-area-gradients";
import { getThemeDefinition, getThemeMode } from "../../shared/themes/registry";
import { KIND_PRODUCT_AREAS } from "./area-classes";

/** A kind's one colour, in a theme that paints it without its gradient. */
export function solidWaveformColor(
  kind: GeneratedAudioProjectKind,
  themeId: AppThemeId,
  dark: boolean,
) {
  const { ownerColors, accents } = getThemeDefinition(themeId);
  if (ownerColors) return ownerColors[KIND_PRODUCT_AREAS[kind]].color;
  return accents === "uniform" ? getThemeMode(themeId, dark).accent : undefined;
}

export function waveformGradientStops(kind: GeneratedAudioProjectKind) {
  const { start, end } = PRODUCT_AREA_GRADIENT_COLORS[KIND_PRODUCT_AREAS[kind]];
  return [
    { offset: 0, color: start },
    { offset: 1, color: end },
  ] as const;
}
