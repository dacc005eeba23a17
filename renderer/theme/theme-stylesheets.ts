import type { AppThemeId } from "../../shared/app-theme";
import { PRODUCT_AREAS, type ProductArea } from "../../shared/product-area-gradients";
import { tolmiraComponentTokens } from "../../shared/themes/component-tokens";
import { getThemeDefinition } from "../../shared/themes/registry";
import type { AppThemeDefinition, TokenMap } from "../../shared/themes/theme-definition";
import { tolmiraTheme } from "../../shared/themes/tolmira";

/** Built when it is first worn: all themes together would cost every start a third of a megabyte. */
export function themeStylesheet(id: AppThemeId) {
  return buildThemeStylesheet(getThemeDefinition(id), `:root[data-app-theme="${id}"]`);
}

/** The default theme, for as long as the page doesn't know the chosen one. */
export const BASE_TOKEN_STYLESHEET = [
  block(":root", tolmiraTheme.light.tokens),
  block(".dark", {
    ...pick(tolmiraTheme.dark.tokens, isBaseColor),
    ...pick(tolmiraTheme.dark.tokens, isComponentToken),
  }),
].join("\n");

/** The one look of the instrument windows. */
export const FORCED_DARK_STYLESHEET = [
  block(":root.dark", {
    ...tolmiraTheme.dark.tokens,
    "--radius": "0.625rem",
    "--control-radius-full": "9999px",
    "--role-radius-full": "9999px",
  }),
  block(":root.dark .theme-area-instruments", tolmiraTheme.owners.instruments.dark),
].join("\n");

function buildThemeStylesheet(theme: AppThemeDefinition, selector: string) {
  return [
    // A dark panel inside a light page.
    block(`${selector} .dark`, pick(theme.dark.tokens, isComponentToken)),
    block(selector, theme.light.tokens),
    block(`${selector}.dark`, theme.dark.tokens),
    ...PRODUCT_AREAS.flatMap((area) => [
      block(`${selector} .theme-area-${area}`, areaTokens(theme, area, "light")),
      block(`${selector}.dark .theme-area-${area}`, areaTokens(theme, area, "dark")),
    ]),
  ].join("\n");
}

function areaTokens(theme: AppThemeDefinition, area: ProductArea, mode: "light" | "dark") {
  const owner = theme.owners[area][mode];
  const solid = theme.ownerColors?.[area];
  return {
    ...(solid && {
      "--theme-owner-color": solid.color,
      "--theme-owner-foreground": owner["--owner-action-foreground"],
      "--theme-owner-text": solid[`${mode}Text`],
    }),
    // A property is resolved where it is declared, so one that refers to the area's colours has
    // to be declared again inside the area.
    ...pick(theme[mode].tokens, (_name, value) => /--theme-owner-|var\(--owner-/.test(value)),
    ...owner,
  };
}

function block(selector: string, tokens: TokenMap) {
  return `${selector} {\n${themeTokenDeclarations(tokens)}\n}`;
}

function themeTokenDeclarations(tokens: TokenMap) {
  return Object.entries(tokens)
    .map(([name, value]) => `${name}: ${value};`)
    .join("\n");
}

function pick(tokens: TokenMap, keeps: (name: string, value: string) => boolean) {
  return Object.fromEntries(Object.entries(tokens).filter(([name, value]) => keeps(name, value)));
}

function isComponentToken(name: string) {
  return name in tolmiraComponentTokens;
}

/** A dark panel takes these from the default theme, and keeps its own theme's type and shape. */
function isBaseColor(name: string) {
  const keptFromTheme = ["--app-font-sans", "--radius", "--instrument-node-surface"];
  return !isComponentToken(name) && !name.startsWith("--theme-") && !keptFromTheme.includes(name);
}
