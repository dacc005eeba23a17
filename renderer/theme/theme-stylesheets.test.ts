import { expect, it } from "vitest";
import { APP_THEME_IDS } from "../../shared/app-theme";
import {
  BASE_TOKEN_STYLESHEET,
  FORCED_DARK_STYLESHEET,
  themeStylesheet,
} from "./theme-stylesheets";

function rulesOf(stylesheet: string) {
  const blocks = [...stylesheet.matchAll(/^(.+) \{\n([^}]*)\n\}$/gm)];
  return new Map(blocks.map(([, selector, body = ""]) => [selector, body.split("\n")]));
}

it("holds all three themes, each with its areas in both modes", () => {
  const rules = rulesOf(APP_THEME_IDS.map(themeStylesheet).join("\n"));
  expect(rules.size).toBe(51);
  expect([...rules.values()].flat()).toHaveLength(6334);
  expect(rules.get(':root[data-app-theme="candy"].dark .theme-area-songs')?.slice(0, 3)).toEqual([
    "--theme-owner-color: #ff2056;",
    "--theme-owner-foreground: #0a0a0a;",
    "--theme-owner-text: #fda4af;",
  ]);
  expect(rules.get(':root[data-app-theme="tolmira"] .theme-area-tones')).toContain(
    "--history-tone-foreground: var(--owner-accent);",
  );
});

it("leaves type, shape and accents of the chosen theme to a dark panel", () => {
  const dark = rulesOf(BASE_TOKEN_STYLESHEET).get(".dark") ?? [];
  expect(dark).toHaveLength(33 + 356);
  expect(dark[0]).toBe("--background: oklch(0.145 0 0);");
  expect(dark.filter((line) => /^--(radius|app-font-sans|theme-)/.test(line))).toEqual([]);
});

it("gives instrument windows round controls and the colours of their area", () => {
  const rules = rulesOf(FORCED_DARK_STYLESHEET);
  expect(rules.get(":root.dark")).toHaveLength(397);
  expect(rules.get(":root.dark")).toContain("--control-radius-full: 9999px;");
  expect(rules.get(":root.dark .theme-area-instruments")).toContain("--owner-accent: #6155f5;");
});
