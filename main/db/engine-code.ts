import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";

let compiled: Promise<WebAssembly.Module | undefined> | undefined;

/**
 * The engine's WebAssembly, compiled once and on other threads. Without it the engine loads its
 * code by itself, and reports what is wrong with it.
 */
export function loadEngineCode() {
  compiled ??= compile().catch(() => undefined);
  return compiled;
}

async function compile() {
  const entry = createRequire(import.meta.url).resolve("@electric-sql/pglite");
  return WebAssembly.compile(readFileSync(join(dirname(entry), "pglite.wasm")));
}
