import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";

export const ROOT = fileURLToPath(new URL("../..", import.meta.url));

/** @param {string} path */
export function fromRoot(path) {
  return join(ROOT, path);
}

/** `TOLMIRA_DIST` lets two builds of one checkout run side by side. */
export const DIST = resolve(process.env.TOLMIRA_DIST ?? fromRoot("dist"));
export const CONTENTS = join(DIST, "Tolmira.app/Contents");
export const RESOURCES = join(CONTENTS, "Resources");
export const EXECUTABLE = join(CONTENTS, "MacOS/Tolmira");
export const MCP_EXECUTABLE = join(CONTENTS, "Helpers/Tolmira MCP.app/Contents/MacOS/Tolmira");
export const FFMPEG = join(RESOURCES, "ffmpeg/ffmpeg");
/** What `electron <folder>` takes. */
export const ELECTRON_FOLDER = join(DIST, "electron");
export const HOST_ENTRY = join(RESOURCES, "app/bootstrap.js");

/** `TOLMIRA_VERSION` builds the same sources as another version, to try an update with. */
export const VERSION =
  process.env.TOLMIRA_VERSION ?? JSON.parse(readFileSync(fromRoot("package.json"), "utf8")).version;
