/*
 * Derives a theme from tolmiraTheme by laying narrower values over it. Within each mode's tokens
 * the later spread wins: the base theme, then the component tables, then the values of both modes,
 * then those of the one mode. An overridden name keeps its place from the first spread, which
 * preserves the order that all themes share.
 */
import type { ProductArea } from "../product-area-gradients";
import { candyComponentTokens, candyDarkComponentTokens } from "./component-tokens";
import { candyOwnerTokens, ownerPalette } from "./owner-tokens";
import type { AppThemeDefinition, OwnerColor } from "./theme-definition";
import { tolmiraTheme } from "./tolmira";

/**
 * Both modes paint with the same color; lightText and darkText are the shades for text. Keep six
 * hex digits: the color of songs becomes the accent, to which an opacity is appended.
 */
export const CANDY_OWNER_COLORS: Record<ProductArea, OwnerColor> = {
  songs: { color: "#ff2056", lightText: "#be123c", darkText: "#fda4af" },
  samples: { color: "#2b7fff", lightText: "#1d4ed8", darkText: "#93c5fd" },
  "sound-fx": { color: "#00c950", lightText: "#166534", darkText: "#86efac" },
  tones: { color: "#fe9a00", lightText: "#92400e", darkText: "#fcd34d" },
  playlists: { color: "#4f39f6", lightText: "#4338ca", darkText: "#c7d2fe" },
  projects: { color: "#9810fa", lightText: "#7e22ce", darkText: "#d8b4fe" },
  instruments: { color: "#d304f0", lightText: "#a21caf", darkText: "#f0abfc" },
};
const {
  songs,
  samples,
  "sound-fx": soundFx,
  tones,
  playlists,
  projects,
  instruments,
} = CANDY_OWNER_COLORS;

/**
 * The native window, the editor's surfaces and --background all take it from here, so they can't
 * drift apart.
 */
const DARK_BACKGROUND = "#13001B";

/**
 * The order counts, because prompts use these in turn: first songs, then tones.
 */
const promptColors = [songs, tones, soundFx, samples, playlists, projects, instruments].map(
  ({ color }) => color,
);

/**
 * --sidebar holds a reference instead of a colour, so it follows the --background of either mode.
 */
const tokensOfBothModes = {
  "--ring": songs.color,
  "--chart-1": songs.color,
  "--chart-2": samples.color,
  "--chart-3": soundFx.color,
  "--chart-4": tones.color,
  "--chart-5": projects.color,
  "--radius": "0.625rem",
  "--sidebar": "var(--background)",
};

/** The default theme with pill-shaped controls and one solid colour for each product area. */
export const candyTheme: AppThemeDefinition = {
  ...tolmiraTheme,
  id: "candy",
  label: "Tolmira",
  owners: ownerPalette((area, dark) => candyOwnerTokens(CANDY_OWNER_COLORS[area], dark)),
  ownerColors: CANDY_OWNER_COLORS,
  light: {
    ...tolmiraTheme.light,
    accent: songs.color,
    promptColors,
    tokens: {
      ...tolmiraTheme.light.tokens,
      ...candyComponentTokens,
      ...tokensOfBothModes,
      "--background": "#ffffff",
      "--theme-accent": songs.lightText,
    },
  },
  dark: {
    ...tolmiraTheme.dark,
    nativeBackground: DARK_BACKGROUND,
    accent: songs.color,
    promptColors,
    editor: {
      ...tolmiraTheme.dark.editor,
      surface: DARK_BACKGROUND,
      raisedSurface: DARK_BACKGROUND,
    },
    tokens: {
      ...tolmiraTheme.dark.tokens,
      ...candyDarkComponentTokens,
      ...tokensOfBothModes,
      "--background": DARK_BACKGROUND,
      "--card": "var(--background)",
      "--popover": "var(--background)",
      "--primary": "var(--background)",
      "--secondary": "var(--background)",
      "--muted": "var(--background)",
      "--accent": "color-mix(in srgb, var(--background) 90%, white)",
      "--sidebar-accent": "var(--accent)",
      "--theme-accent": songs.darkText,
    },
  },
};
