import { statfsSync } from "node:fs";
import { join, relative, resolve } from "node:path";
import { tolmiraHome } from "../../frame/data-home";
import { pathContains, realPath } from "../safe-paths";

/** A path as the user is shown it: "~" stands for the data home. */
export function displayPathUnderHome(path: string): string {
  const home = realPath(tolmiraHome());
  return pathContains(home, path) ? join("~", relative(home, path)) : resolve(path);
}

/** What an ordinary user can still write to the volume that holds the directory. */
export function storageFreeBytesAt(directory: string): number {
  const { bavail, bsize } = statfsSync(directory);
  return bavail * bsize;
}
