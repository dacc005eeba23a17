import { mkdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";

/** A folder that plays an external drive for the running test. */
export function removableDrive() {
  const base = join(temporaryFolder(), "Drive");
  mkdirSync(base);
  return {
    base,
    libraryRoot: join(base, "Tolmira", "Library"),
    unplug: () => renameSync(base, `${base} (away)`),
    plugIn: () => renameSync(`${base} (away)`, base),
  };
}
