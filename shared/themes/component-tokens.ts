import type { TokenMap } from "./theme-definition";
import tables from "./theme-tokens.json";

// In theme-tokens.json, "tolmira" names every component token. Each other table holds only the
// values that it changes. A token without a value in a theme is "initial", so that whoever reads
// it gets the fallback of their own `var()`.
export const tolmiraComponentTokens: TokenMap = tables.tolmira;
export const tolmiraDarkComponentTokens: TokenMap = { ...tables.tolmira, ...tables.tolmiraDark };

export const stabilityComponentTokens: TokenMap = { ...tables.tolmira, ...tables.stability };
/** This theme's components refer to base tokens only, so one table serves both modes. */
export const stabilityDarkComponentTokens: TokenMap = stabilityComponentTokens;

export const candyComponentTokens: TokenMap = { ...tables.tolmira, ...tables.candy };
export const candyDarkComponentTokens: TokenMap = { ...candyComponentTokens, ...tables.candyDark };
