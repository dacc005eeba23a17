// Plain JavaScript, because `npm start` asks this before any package is installed.
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

export const NO_BROWSER =
  "Tolmira needs Chromium or Google Chrome: install one, or name its program in TOLMIRA_BROWSER.";

const COMMANDS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
const MAC_APPLICATIONS = ["Chromium", "Google Chrome"];

/** @returns {string | undefined} the path of the browser's program */
export function findBrowser() {
  const { TOLMIRA_BROWSER, PATH = "" } = process.env;
  if (TOLMIRA_BROWSER) return existsSync(TOLMIRA_BROWSER) ? TOLMIRA_BROWSER : undefined;
  return [
    ...MAC_APPLICATIONS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
    ...COMMANDS.flatMap((command) => PATH.split(delimiter).map((folder) => join(folder, command))),
  ].find((path) => existsSync(path));
}
