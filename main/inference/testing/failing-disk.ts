import syncFs from "node:fs";
import fs from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished, vi } from "vitest";

/** Makes every rename to a path with this ending fail, until `mend` is called. */
export function failRenamesTo(ending: string, code = "EIO", meanwhile = () => {}) {
  return failCalls("rename", code, (_from, to) => {
    const fails = String(to).endsWith(ending);
    if (fails) meanwhile();
    return fails;
  });
}

/** The same for opening a file. */
export function failOpening(ending: string, code = "EIO") {
  return failCalls("open", code, (path) => String(path).endsWith(ending));
}

/** The next file that is written in pieces is cut short, as when the disk fills up under it. */
export async function cutNextWriteShort() {
  const file = await fs.open(".");
  const spy = vi.spyOn(Object.getPrototypeOf(file), "writev");
  await file.close();
  spy.mockResolvedValueOnce({ bytesWritten: 1 });
  onTestFinished(() => spy.mockRestore());
}

/** The library's drive takes no files any more, until `mend` is called. */
export function turnReadOnly() {
  const spy = vi.spyOn(syncFs, "accessSync").mockImplementation(() => {
    throw Object.assign(new Error("Read-only file system"), { code: "EROFS" });
  });
  syncBuiltinESMExports();
  const mend = () => {
    spy.mockRestore();
    syncBuiltinESMExports();
  };
  onTestFinished(mend);
  return { mend };
}

function failCalls(name: "open" | "rename", code: string, fails: (...args: unknown[]) => boolean) {
  const real = fs[name];
  const spy = vi.spyOn(fs, name).mockImplementation(async (...args: unknown[]) => {
    if (!fails(...args)) return Reflect.apply(real, fs, args);
    disk.failures++;
    throw Object.assign(new Error("Input/output error"), { code });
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
