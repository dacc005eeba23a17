export const PRODUCT_AREAS = [
  "songs",
  "samples",
  "sound-fx",
  "tones",
  "instruments",
  "playlists",
  "projects",
] as const;
export type ProductArea = (typeof PRODUCT_AREAS)[number];

export const APPLE_ACCENT_COLOR = {
  yellow: "#ffcc00",
  orange: "#ff8d28",
  green: "#34c759",
  cyan: "#00c0e8",
  blue: "#0088ff",
  indigo: "#6155f5",
  purple: "#cb30e0",
  pink: "#ff2d55",
} as const;

const { yellow, orange, green, cyan, blue, indigo, purple, pink } = APPLE_ACCENT_COLOR;

export const PRODUCT_AREA_GRADIENT_COLORS = {
  songs: { start: purple, end: pink },
  samples: { start: blue, end: indigo },
  "sound-fx": { start: cyan, end: green },
  tones: { start: pink, end: orange },
  instruments: { start: indigo, end: purple },
  playlists: { start: "#ff0080", end: "#ff0080" },
  projects: { start: yellow, end: orange },
} as const satisfies Record<ProductArea, { start: string; end: string }>;

/** One value for each area, in the order of `PRODUCT_AREAS`. */
export function byProductArea<Value>(create: (area: ProductArea) => Value) {
  const entries = PRODUCT_AREAS.map((area) => [area, create(area)]);
  return Object.fromEntries(entries) as Record<ProductArea, Value>;
}
