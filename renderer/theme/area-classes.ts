import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { byProductArea, type ProductArea } from "../../shared/product-area-gradients";

/** The `--owner-…` tokens exist only on and below an element with one of these classes. */
export const THEME_AREA_CLASSES = byProductArea((area) => `theme-area-${area}`);

export const KIND_PRODUCT_AREAS = {
  song: "songs",
  sample: "samples",
  "sound-fx": "sound-fx",
  tone: "tones",
} as const satisfies Record<GeneratedAudioProjectKind, ProductArea>;

export const KIND_THEME_AREA_CLASSES = byKind((area) => THEME_AREA_CLASSES[area]);

// Class sets that need a theme-area class on their element or above it.

export const OWNER_HERO_SURFACE_CLASSES =
  "rounded-(--hero-radius) bg-(color:--owner-surface-background) bg-(image:--owner-surface-image) text-(color:--owner-surface-foreground) outline-(length:--owner-surface-outline-width) outline-border outline-solid -outline-offset-1 [--on-muted-surface:var(--owner-content)] [--on-surface-muted-opacity:var(--owner-muted-opacity)] [--on-surface:var(--owner-content)]";

export const OWNER_ACTION_CLASSES =
  "border-(color:--owner-action-border) bg-(color:--owner-action-background) bg-(image:--owner-action-image) bg-origin-border text-(color:--owner-action-foreground) shadow-none hover:bg-(color:--owner-action-hover-background) hover:brightness-(--owner-action-hover-brightness)";

export const OWNER_ICON_TILE_CLASSES =
  "rounded-lg bg-(color:--owner-surface-background) bg-(image:--owner-surface-image) text-(color:--owner-icon-foreground) outline-(length:--owner-surface-outline-width) outline-border outline-solid -outline-offset-1";

export const OWNER_SHEEN_CLASSES =
  "pointer-events-none absolute inset-0 rounded-[inherit] bg-(image:--owner-sheen)";

// Class sets by kind, each of which brings its own theme-area class.

export const OWNER_SELECTION_CLASSES = ownerClassesByKind(
  "border-(color:--owner-selection-border) bg-(color:--owner-selection-background) bg-(image:--owner-selection-image) ring-1 ring-(color:--owner-selection-ring)",
);

export const OWNER_ACCENT_TEXT_CLASSES = ownerClassesByKind("text-(color:--owner-accent)");

export const OWNER_ACCENT_HOVER_TEXT_CLASSES = ownerClassesByKind(
  "hover:text-(color:--owner-accent)",
);

export const OWNER_BADGE_CLASSES = ownerClassesByKind(
  "control-text rounded-control border-(color:--owner-badge-border) bg-(color:--owner-badge-background) bg-(image:--owner-badge-image) text-(color:--owner-badge-foreground)",
);

export const OWNER_FILTER_SELECTED_CLASSES = ownerClassesByKind(
  "border-(color:--owner-filter-border) bg-(color:--owner-filter-background) text-(color:--owner-filter-foreground) hover:bg-(color:--owner-filter-selected-hover) hover:brightness-(--owner-primary-hover-brightness)",
);

export const OWNER_FILTER_IDLE_CLASSES = ownerClassesByKind(
  "border-border/80 bg-background/60 text-muted-foreground hover:border-(color:--owner-filter-hover-border) hover:bg-(color:--owner-filter-hover-background) hover:text-foreground",
);

function ownerClassesByKind(classes: string) {
  return byKind((area) => `${THEME_AREA_CLASSES[area]} ${classes}`);
}

function byKind(create: (area: ProductArea) => string) {
  const entries = Object.entries(KIND_PRODUCT_AREAS).map(([kind, area]) => [kind, create(area)]);
  return Object.fromEntries(entries) as Record<GeneratedAudioProjectKind, string>;
}
