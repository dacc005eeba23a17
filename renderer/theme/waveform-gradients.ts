import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { PRODUCT_AREA_GRADIENT_COLORS } from "../../shared/product-area-gradients";
import { KIND_PRODUCT_AREAS } from "./area-classes";

export function waveformGradientStops(kind: GeneratedAudioProjectKind) {
  const { start, end } = PRODUCT_AREA_GRADIENT_COLORS[KIND_PRODUCT_AREAS[kind]];
  return [
    { offset: 0, color: start },
    { offset: 1, color: end },
  ] as const;
}
