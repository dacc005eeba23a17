import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { getPath, installation } from "./locations";

export const FIRST_WINDOW = { width: 1200, height: 800 };

/** Before any window has had a colour. The browser's own would be a harsher black and white. */
const FIRST_GROUND = "light-dark(#fafafa, #161616)";

/** The first window doesn't wait to be placed: the host may be busy with its database for seconds. */
const UNFOLD = `
  const width = Math.min(${FIRST_WINDOW.width}, screen.availWidth);
  const height = Math.min(${FIRST_WINDOW.height}, screen.availHeight);
  moveTo(
    screen.availLeft + (screen.availWidth - width) / 2,
    screen.availTop + (screen.availHeight - height) / 2,
  );
  resizeTo(width, height);`;

/** What a window shows until its page is there: the application's mark, on the last run's ground. */
export interface BlankPage {
  isFirst?: boolean;
  ground?: string;
}

export function blankPageUrl({
  isFirst = false,
  ground = recallGround() ?? FIRST_GROUND,
}: BlankPage) {
  const mark = isFirst ? `url("${iconUrl()}") center / 72px no-repeat` : "";
  const page = `<title>${installation.name}</title><link rel=icon href="${iconUrl()}">
    <style>html { color-scheme: light dark; height: 100%; background: ${mark} ${ground} }</style>
    <script>oncontextmenu = ondragover = ondrop = () => false;
      requestAnimationFrame(() => requestAnimationFrame(() => {
        hasPainted = true;
        ${isFirst ? UNFOLD : ""}
      }));
    </script>`;
  return `data:text/html,${encodeURIComponent(page)}`;
}

export function iconUrl() {
  return `data:image/svg+xml;base64,${readShellResource("icon.svg")}`;
}

/** In base64, and empty for a host that ships none. */
export function readShellResource(name: string) {
  return readIfPossible(join(installation.resourcesPath, "shell", name)).toString("base64");
}

/** The browser starts before the host knows its colours, so the shell keeps a note. */
export function rememberGround(hexColor: string) {
  if (hexColor === recallGround()) return;
  try {
    writeFileSync(notePath(), hexColor);
  } catch {
    // The next window then opens in another colour, for a moment.
  }
}

function recallGround() {
  return /^#[0-9a-f]{6}$/i.exec(String(readIfPossible(notePath())))?.[0];
}

function notePath() {
  return join(getPath("sessionData"), "browser", "Window Ground");
}

function readIfPossible(path: string) {
  try {
    return readFileSync(path);
  } catch {
    return Buffer.alloc(0);
  }
}
