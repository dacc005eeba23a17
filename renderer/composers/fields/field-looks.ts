import { FIELD_CLASSES } from "../../ui/field-parts";

/** "editor" is the narrow aside. "page" and "hero" are the wide form, "hero" on an area's colours. */
export type ComposerPresentation = "editor" | "page" | "hero";

// The themes' own text colours for these two surfaces can't be read in every mode: one is white on
// a pane of frosted white, another white where the hero around it writes in black.

export const HERO_SURFACE_CLASSES =
  "border border-(color:--raised-outline-14) bg-(color:--hero-surface) bg-clip-padding text-(color:--hero-field-foreground)";

export const QUICK_RECIPE_SURFACE_CLASSES =
  "border border-(color:--quick-suggestion-border) bg-(color:--quick-recipe-surface) bg-clip-padding in-data-[app-theme=stability]:border-border in-data-[app-theme=tolmira]:text-foreground";

export const EDITOR_FIELD_SURFACE_CLASSES = `${FIELD_CLASSES} border-(color:--editor-field-border) bg-(color:--editor-field-background)`;

const EDITOR_FIELD_INTERACTION_CLASSES =
  "focus-visible:border-(color:--editor-field-focus-border) focus-visible:bg-(color:--editor-field-focus) enabled:hover:bg-(color:--editor-field-hover)";

const WIDE_ROW_CLASSES = "grid grid-cols-[88px_minmax(0,1fr)] items-start";

/** Rows are of one height and their labels stay at the top, however tall a control grows. */
export const COMPOSER_FIELD_ROW_CLASSES: Record<ComposerPresentation, string> = {
  editor: "grid min-h-12 grid-cols-[32px_minmax(0,1fr)] items-start gap-x-3 py-1.5",
  page: WIDE_ROW_CLASSES,
  hero: WIDE_ROW_CLASSES,
};

const CONTROL_CLASSES = "block w-full min-w-0 px-2.5 font-medium placeholder:font-normal";
const WIDE_CONTROL_CLASSES = `${CONTROL_CLASSES} h-8 rounded-lg text-[0.8125rem] focus-visible:outline-offset-0 disabled:opacity-60`;

export const COMPOSER_CONTROL_CLASSES: Record<ComposerPresentation, string> = {
  editor: `${CONTROL_CLASSES} h-9 text-sm ${EDITOR_FIELD_SURFACE_CLASSES} ${EDITOR_FIELD_INTERACTION_CLASSES}`,
  page: `${WIDE_CONTROL_CLASSES} border border-input bg-background placeholder:text-muted-foreground`,
  hero: `${WIDE_CONTROL_CLASSES} bg-(color:--hero-field-surface) text-(color:--hero-field-foreground) placeholder:text-current/55`,
};

export const WITHOUT_SPIN_BUTTONS_CLASSES =
  "tabular-nums [&::-webkit-inner-spin-button]:appearance-none";
