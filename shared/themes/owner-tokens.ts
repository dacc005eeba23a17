/*
 * Produces the `--owner-…` properties for each product area in a light and a dark version.
 * ownerPalette drives the work: it takes a function that makes one token map and calls it for both
 * modes of an area. The makers differ in look but share one set of names, so a component can read
 * any property whatever the theme. The constants at the end are set while the module loads, so a
 * maker can run only after that; the helper functions are hoisted and have no such limit.
 */
import {
  byProductArea,
  PRODUCT_AREA_GRADIENT_COLORS,
  type ProductArea,
} from "../product-area-gradients";
import type { OwnerColor, OwnerPalette, TokenMap } from "./theme-definition";

/**
 * The maker gets the area and the mode, so a theme whose areas all look alike can ignore both and
 * return one shared map.
 */
export function ownerPalette(create: (area: ProductArea, dark: boolean) => TokenMap): OwnerPalette {
  // Both maps are built at once and kept, so switching between light and dark computes nothing.
  return byProductArea((area) => ({ light: create(area, false), dark: create(area, true) }));
}

/** An area painted with its gradient, and with translucent mixes of the gradient's start. */
export function tolmiraOwnerTokens(area: ProductArea, dark: boolean): TokenMap {
  // The two ends of the area's gradient. Every translucent tint below is mixed from one of them,
  // so a changed gradient carries its borders, badges and focus colour along.
  const { start, end } = PRODUCT_AREA_GRADIENT_COLORS[area];
  // Only sound-fx gets near-black text on its buttons, and it does so in both modes, since `dark`
  // plays no part here.
  const onAction = area === "sound-fx" ? "#0a0a0a" : "#ffffff";
  // Where an image paints the area, the matching background stays transparent. "initial" makes a
  // custom property count as unset, so a `var(--owner-content, …)` falls back to its second value,
  // even inside an element that sets the property. In dark mode the gradient's start serves as
  // accent text; light mode needs the darker ACCENT_TEXT.
  return {
    "--owner-surface-image": gradient(start, end),
    "--owner-surface-background": "transparent",
    "--owner-surface-foreground": "#ffffff",
    "--owner-preview-foreground": dark ? "#0a0a0a" : "#ffffff",
    "--owner-surface-outline-width": "0px",
    "--owner-action-image": gradient(start, end, "to right"),
    "--owner-action-background": "transparent",
    "--owner-action-border": "transparent",
    "--owner-action-foreground": onAction,
    "--owner-compose-action-foreground": "#ffffff",
    "--owner-activity-foreground": onAction,
    "--owner-action-hover-background": "transparent",
    "--owner-action-hover-brightness": "1.05",
    "--owner-primary-hover-brightness": "1",
    "--owner-content": "initial",
    "--owner-muted-opacity": "initial",
    "--owner-icon-foreground": "#ffffff",
    "--owner-accent": dark ? start : ACCENT_TEXT[area],
    "--owner-text-image": gradient(start, end, "to right"),
    "--owner-text-foreground": "transparent",
    "--owner-focus": alpha(start, 45),
    "--owner-selection-border": alpha(start, 50),
    "--owner-selection-image": gradient(alpha(start, 10), alpha(end, 5)),
    "--owner-selection-background": "transparent",
    "--owner-selection-ring": alpha(start, 10),
    "--owner-badge-border": dark ? alpha(start, 20) : alpha(start, 25),
    "--owner-badge-image": gradient(alpha(start, 10), alpha(end, 10), "to right"),
    "--owner-badge-background": "transparent",
    "--owner-badge-foreground": dark ? start : ACCENT_TEXT[area],
    "--owner-filter-border": alpha(end, 20),
    "--owner-filter-background": end,
    "--owner-filter-selected-hover": end,
    "--owner-filter-foreground": "#ffffff",
    "--owner-filter-hover-border": alpha(start, 30),
    "--owner-filter-hover-background": FILTER_HOVER_BACKGROUND,
    "--owner-sheen": "linear-gradient(115deg, transparent 52%, rgba(255,255,255,.08))",
  };
}

/** No area has a colour of its own: the look comes from the theme's base tokens. */
export const stabilityOwnerTokens: TokenMap = {
  "--owner-surface-image": "none",
  "--owner-surface-background": "var(--card)",
  "--owner-surface-foreground": "var(--foreground)",
  "--owner-preview-foreground": "var(--foreground)",
  "--owner-surface-outline-width": "1px",
  "--owner-action-image": "none",
  "--owner-action-background": "var(--primary)",
  "--owner-action-border": "var(--border)",
  "--owner-action-foreground": "var(--primary-foreground)",
  "--owner-compose-action-foreground": "var(--primary-foreground)",
  "--owner-activity-foreground": "var(--foreground)",
  "--owner-action-hover-background": "var(--theme-primary-hover)",
  "--owner-action-hover-brightness": "1",
  "--owner-primary-hover-brightness": "1",
  "--owner-content": "initial",
  "--owner-muted-opacity": "initial",
  "--owner-icon-foreground": "var(--foreground)",
  "--owner-accent": "var(--theme-accent)",
  "--owner-text-image": "none",
  "--owner-text-foreground": "var(--theme-control-accent, var(--theme-accent))",
  "--owner-focus": "var(--ring)",
  "--owner-selection-border": "var(--border)",
  "--owner-selection-image": "none",
  "--owner-selection-background": "var(--accent)",
  "--owner-selection-ring": "var(--border)",
  "--owner-badge-border": "var(--border)",
  "--owner-badge-image": "none",
  "--owner-badge-background": "var(--primary)",
  "--owner-badge-foreground": "var(--primary-foreground)",
  "--owner-filter-border": "var(--border)",
  "--owner-filter-background": "var(--primary)",
  "--owner-filter-selected-hover": "var(--theme-primary-hover)",
  "--owner-filter-foreground": "var(--primary-foreground)",
  "--owner-filter-hover-border": "var(--border)",
  "--owner-filter-hover-background": "var(--accent)",
  "--owner-sheen": "none",
};

/** An area filled with one solid colour, without images or sheen. */
export function candyOwnerTokens(
  { color, lightText, darkText }: OwnerColor,
  dark: boolean,
): TokenMap {
  // For songs in candy's colours this is "#be123c" on a light page and "#fda4af" on a dark one.
  const text = dark ? darkText : lightText;
  // Text on top of the solid colour. The fill is the same in both modes, yet its text turns from
  // white to near-black in dark mode.
  const onColor = dark ? "#0a0a0a" : "#ffffff";
  // 12% of the colour and 88% of the card behind it. The card is a reference, so the tint adapts
  // to the mode without a branch here.
  const tint = `color-mix(in srgb, ${color} 12%, var(--card))`;
  // The same idea for outlines, stronger at 30% and mixed into the theme's border colour.
  const rim = `color-mix(in srgb, ${color} 30%, var(--border))`;
  // The spread must come first. It supplies the names that aren't set below, namely the five
  // images and the sheen, all "none"; placed last, it would replace the area's colours with the
  // base tokens.
  return {
    ...stabilityOwnerTokens,
    "--owner-surface-background": color,
    "--owner-surface-foreground": onColor,
    "--owner-preview-foreground": onColor,
    "--owner-surface-outline-width": "0px",
    "--owner-action-background": color,
    "--owner-action-border": "transparent",
    "--owner-action-foreground": onColor,
    "--owner-compose-action-foreground": onColor,
    "--owner-activity-foreground": onColor,
    "--owner-action-hover-background": color,
    "--owner-action-hover-brightness": "1.05",
    "--owner-primary-hover-brightness": "0.94",
    "--owner-content": onColor,
    "--owner-muted-opacity": "0.8",
    "--owner-icon-foreground": onColor,
    "--owner-accent": text,
    "--owner-text-foreground": text,
    "--owner-focus": color,
    "--owner-selection-border": rim,
    "--owner-selection-background": tint,
    "--owner-selection-ring": `color-mix(in srgb, ${color} 25%, transparent)`,
    "--owner-badge-border": rim,
    "--owner-badge-background": tint,
    "--owner-badge-foreground": text,
    "--owner-filter-border": "transparent",
    "--owner-filter-background": color,
    "--owner-filter-selected-hover": color,
    "--owner-filter-foreground": onColor,
    "--owner-filter-hover-border": color,
    "--owner-filter-hover-background": FILTER_HOVER_BACKGROUND,
  };
}

/** Darker than the gradients, so that it can be read on a light page. */
const ACCENT_TEXT: Record<ProductArea, string> = {
  songs: "#9d1bad",
  samples: "#0067c2",
  "sound-fx": "#006f86",
  tones: "#c70f38",
  instruments: "#6155f5",
  playlists: "#ff0080",
  projects: "#ff8d28",
};

/**
 * The reference is resolved where the property is used, so one string serves both modes. As a
 * constant it needs `alpha` while the module loads, which works because function declarations are
 * hoisted.
 */
const FILTER_HOVER_BACKGROUND = alpha("var(--background)", 60);

/**
 * Accepts any CSS colour, a `var()` included, which appending hex digits for the opacity would not
 * allow.
 */
function alpha(color: string, percent: number) {
  // Mixing with transparent keeps the hue and lowers the opacity: 60 leaves the colour at 60% of
  // its own.
  return `color-mix(in oklab, ${color} ${percent}%, transparent)`;
}

/**
 * Without a direction it runs diagonally, as surfaces do; buttons, text and badges pass "to
 * right".
 */
function gradient(start: string, end: string, direction = "to bottom right") {
  // `gradient("#000", "#fff", "to right")` gives "linear-gradient(to right in oklab, #000, #fff)".
  return `linear-gradient(${direction} in oklab, ${start}, ${end})`;
}
