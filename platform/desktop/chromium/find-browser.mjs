// Plain JavaScript, because `npm start` asks this before any package is installed.
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

export const NO_BROWSER =
  "Tolmira needs Google Chrome or Chromium: install one, or name its program in TOLMIRA_BROWSER.";

const COMMANDS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
/** macOS gives its links to our Chrome or the user's own, but never to the one for testing. */
const MAC_APPLICATIONS = ["Google Chrome for Testing", "Google Chrome", "Chromium"];

/**
 * @param {Set<string>} [unfit] programs that have been tried
 * @returns {string | undefined} the path of the browser's program
 */
export function findBrowser(unfit = new Set()) {
  const { TOLMIRA_BROWSER, PATH = "" } = process.env;
  const candidates = [
    ...MAC_APPLICATIONS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
    ...COMMANDS.flatMap((command) => PATH.split(delimiter).map((folder) => join(folder, command))),
  ];
  return (TOLMIRA_BROWSER ? [TOLMIRA_BROWSER] : candidates).find(
    (path) => existsSync(path) && !unfit.has(path),
  );
}
