import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { getPath, installation } from "./locations";

/** Before any window has had a colour. The browser's own would be a harsher black and white. */
const FIRST_GROUND = "light-dark(#fafafa, #161616)";

/** What a window shows until its page is there: the application's mark, on the last run's ground. */
export function blankPageUrl({ showsMark }: { showsMark: boolean }) {
  const mark = showsMark ? `url("${iconUrl()}") center / 72px no-repeat` : "";
  const page = `<title>${installation.name}</title><link rel=icon href="${iconUrl()}">
    <style>html { color-scheme: light dark; height: 100%; background: ${mark} ${recall("Ground") ?? FIRST_GROUND} }</style>
    <script>oncontextmenu = ondragover = ondrop = () => false</script>`;
  return `data:text/html,${encodeURIComponent(page)}`;
}

export function iconUrl() {
  return `data:image/svg+xml;base64,${readShellResource("icon.svg")}`;
}

/** In base64, and empty for a host that ships none. */
export function readShellResource(name: string) {
  return readIfPossible(join(installation.resourcesPath, "shell", name)).toString("base64");
}

/** The browser starts before the host knows its colours or the screen, so the shell keeps notes. */
export function rememberForNextStart(name: keyof typeof NOTES, value: string) {
  if (value === recall(name)) return;
  try {
    writeFileSync(notePath(name), value);
  } catch {
    // The next window then opens in another colour or place, for a moment.
  }
}

export function recall(name: keyof typeof NOTES) {
  return NOTES[name].exec(String(readIfPossible(notePath(name))))?.[0];
}

const NOTES = { Ground: /^#[0-9a-f]{6}$/i, Position: /^-?\d+,-?\d+$/ };

function notePath(name: string) {
  return join(getPath("sessionData"), "browser", `Window ${name}`);
}

function readIfPossible(path: string) {
  try {
    return readFileSync(path);
  } catch {
    return Buffer.alloc(0);
  }
}
