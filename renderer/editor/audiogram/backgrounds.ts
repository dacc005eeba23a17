import { type AudiogramPalette, isAudiogramColor } from "../../../shared/audiogram-design";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import {
  PRODUCT_AREA_GRADIENT_COLORS,
  type ProductArea,
} from "../../../shared/product-area-gradients";
import { CANDY_OWNER_COLORS } from "../../../shared/themes/candy";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";

export const AUDIOGRAM_BACKGROUND_PRESETS = [
  solid("songs", "Rose"),
  solid("samples", "Blue"),
  solid("sound-fx", "Green"),
  solid("tones", "Amber"),
  solid("playlists", "Indigo"),
  solid("projects", "Purple"),
  solid("instruments", "Fuchsia"),
  gradient("songs", "Purple to pink"),
  gradient("samples", "Blue to indigo"),
  gradient("sound-fx", "Cyan to green"),
  gradient("tones", "Pink to orange"),
  gradient("instruments", "Indigo to purple"),
  gradient("projects", "Yellow to orange"),
];

export type AudiogramBackgroundId = (typeof AUDIOGRAM_BACKGROUND_PRESETS)[number]["id"] | "custom";

interface AudiogramBackgroundState {
  selected: AudiogramBackgroundId;
  /** Kept while a preset is tried. */
  custom: AudiogramPalette | null;
}

export type AudiogramBackgroundChange =
  { select: AudiogramBackgroundId } | { end: keyof AudiogramPalette; color: string };

export function initialBackground(kind: GeneratedAudioProjectKind): AudiogramBackgroundState {
  return { selected: `solid-${KIND_PRODUCT_AREAS[kind]}`, custom: null };
}

export function changedBackground(
  state: AudiogramBackgroundState,
  change: AudiogramBackgroundChange,
): AudiogramBackgroundState {
  if ("select" in change) {
    const custom = state.custom ?? (change.select === "custom" ? paletteOf(state) : null);
    return { selected: change.select, custom };
  }
  if (state.selected !== "custom" || !isAudiogramColor(change.color)) return state;
  return { ...state, custom: { ...paletteOf(state), [change.end]: change.color.toLowerCase() } };
}

export function paletteOf({ selected, custom }: AudiogramBackgroundState): AudiogramPalette {
  if (selected === "custom") {
    if (!custom) throw new Error("Custom audiogram colors are not initialized");
    return custom;
  }
  const preset = AUDIOGRAM_BACKGROUND_PRESETS.find(({ id }) => id === selected);
  if (!preset) throw new Error("Unknown audiogram background preset");
  return preset.palette;
}

export function gradientImage({ start, end }: AudiogramPalette) {
  return `linear-gradient(135deg, ${start}, ${end})`;
}

function solid(area: ProductArea, label: string) {
  const { color } = CANDY_OWNER_COLORS[area];
  return { id: `solid-${area}` as const, label, palette: { start: color, end: color } };
}

function gradient(area: ProductArea, label: string) {
  return { id: area, label, palette: PRODUCT_AREA_GRADIENT_COLORS[area] };
}
