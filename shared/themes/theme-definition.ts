import type { AppThemeId } from "../app-theme";
import type { ProductArea } from "../product-area-gradients";

/** Custom properties and their CSS values, in the order in which the stylesheet declares them. */
export type TokenMap = Readonly<Record<string, string>>;

export interface AppThemeDefinition {
  id: AppThemeId;
  label: string;
  owners: OwnerPalette;
  /** "owner": each product area has colours of its own. "uniform": all share the mode's accent. */
  accents: "owner" | "uniform";
  mark: "gradient" | "monochrome";
  /** Present where each area has one solid colour in place of its gradient. */
  ownerColors?: Record<ProductArea, OwnerColor>;
  light: AppThemeMode;
  dark: AppThemeMode;
}

/** The `--owner-…` properties, which paint whatever belongs to a product area. */
export type OwnerPalette = Record<ProductArea, { light: TokenMap; dark: TokenMap }>;

export interface OwnerColor {
  color: string;
  lightText: string;
  darkText: string;
}

export interface AppThemeMode {
  /** The component tokens, then the base tokens. Every mode of every theme has the same names. */
  tokens: TokenMap;
  /** What a native window shows before its page is painted. */
  nativeBackground: string;
  /** Always six hex digits: the audio editor appends an opacity to it. */
  accent: string;
  /** The part of a card's waveform that has not been played yet. */
  cardWaveform: string;
  editor: {
    surface: string;
    raisedSurface: string;
    border: string;
    text: string;
    mutedText: string;
  };
  /** Colours for an instrument's prompts, used in turn. Without them it uses a list of its own. */
  promptColors?: readonly string[];
}
