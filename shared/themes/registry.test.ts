/*
 * Checks the theme registry as data, without rendering: its ids, its token names, the references
 * between tokens and the native window colours. The loops run over the registry, so a newly
 * registered theme is covered without a change to them.
 */
import { expect, it } from "vitest";
import { APP_THEME_IDS, type AppThemeId, isAppTheme } from "../app-theme";
import { APP_THEME_REGISTRY, APP_THEMES, appThemeBackgroundColor, getThemeMode } from "./registry";

const modes = APP_THEME_REGISTRY.flatMap(({ light, dark }) => [light, dark]);

it("has a theme for each id that bridges let through, and for no other", () => {
  expect(APP_THEMES.map(({ value }) => value)).toEqual(APP_THEME_IDS);
  // Neither another case, a space, nor a whole theme object passes for an id.
  expect(["Candy", " candy", "", null, APP_THEME_REGISTRY[0]].filter(isAppTheme)).toEqual([]);
  expect(() => getThemeMode("" as AppThemeId, false)).toThrow("Unknown application theme.");
});

// Adding or removing a token means changing this number along with the tables.
it("gives every mode the same 397 tokens in the same order", () => {
  const names = Object.keys(getThemeMode("tolmira", false).tokens);
  expect(names).toHaveLength(397);
  for (const { tokens } of modes) expect(Object.keys(tokens)).toEqual(names);
});

it("refers to no token that nobody declares", () => {
  // These names may lack a declaration here because pages set them.
  const setByPages = /^--theme-(owner-|control-accent)/;
  for (const theme of APP_THEME_REGISTRY) {
    for (const mode of ["light", "dark"] as const) {
      const tokens = { ...theme[mode].tokens, ...theme.owners.tones[mode] };
      const references =
        Object.values(tokens)
          .join()
          .match(/--[\w-]+/g) ?? [];
      // A misspelt `var(--name)` would end up in this list.
      expect(references.filter((name) => !(name in tokens) && !setByPages.test(name))).toEqual([]);
    }
  }
});

it.each([
  ["tolmira", "#ffffff", "#0a0a0a"],
  ["stability", "#F3EFE6", "#0C0C0A"],
  ["candy", "#ffffff", "#13001B"],
] as const)("colours the native windows of %s", (theme, light, dark) => {
  expect([false, true].map((isDark) => appThemeBackgroundColor(theme, isDark))).toEqual([
    light,
    dark,
  ]);
});
