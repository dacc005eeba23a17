import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { HOST_ENTRY } from "../../build/locations.mjs";

/**
 * The sources that a process loaded, which has ended and had this folder as `NODE_V8_COVERAGE`.
 * Node's trace names the files that ran, and the bundler's comments what is in each.
 */
export function loadedModules(traces: string) {
  const modules = readdirSync(traces)
    .flatMap(
      (name): { url: string }[] => JSON.parse(readFileSync(join(traces, name), "utf8")).result,
    )
    .filter(({ url }) => url.startsWith("file:"))
    .map(({ url }) => fileURLToPath(url))
    .flatMap((path) =>
      path.startsWith(join(dirname(HOST_ENTRY), "node_modules"))
        ? [path]
        : (readFileSync(path, "utf8").match(/(?<=^\/\/ )\S+\.[cm]?[jt]sx?$/gm) ?? []),
    );
  if (!modules.includes("main/bootstrap.ts")) throw new Error("The trace misses the entry.");
  return modules;
}
