import fs from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished, vi } from "vitest";

/** Makes every rename to a path with this ending fail, until `mend` is called. */
export function failRenamesTo(ending: string) {
  const { rename } = fs;
  const spy = vi.spyOn(fs, "rename").mockImplementation(async (from, to) => {
    if (!String(to).endsWith(ending)) return rename(from, to);
    disk.failures++;
    throw Object.assign(new Error("Input/output error"), { code: "EIO" });
  });
  const disk = {
    failures: 0,
    mend() {
      spy.mockRestore();
      syncBuiltinESMExports();
    },
  };
  syncBuiltinESMExports();
  onTestFinished(disk.mend);
  return disk;
}
