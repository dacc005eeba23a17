import { once } from "node:events";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { Worker } from "node:worker_threads";

// Left to itself, V8 compiles each function at its first call, on the thread that waits for it:
// that was half of the time it takes to open the database. The flag holds for the whole process,
// and Node's own modules load more slowly under it, so it is put back at once.
const COMPILER = `
  const { parentPort, workerData: path } = process.getBuiltinModule("node:worker_threads");
  const { setFlagsFromString } = process.getBuiltinModule("node:v8");
  const bytes = process.getBuiltinModule("node:fs").readFileSync(path);
  setFlagsFromString("--no-wasm-lazy-compilation");
  let code;
  try {
    code = new WebAssembly.Module(bytes);
  } finally {
    setFlagsFromString("--wasm-lazy-compilation");
  }
  parentPort.postMessage(code);`;

let compiled: Promise<WebAssembly.Module | undefined> | undefined;

/**
 * The engine's WebAssembly, read and compiled once and on other threads. Without it the engine
 * loads its code by itself, and reports what is wrong with it.
 */
export function loadEngineCode() {
  compiled ??= compile().catch(() => undefined);
  return compiled;
}

async function compile(): Promise<WebAssembly.Module> {
  const entry = createRequire(import.meta.url).resolve("@electric-sql/pglite");
  const workerData = join(dirname(entry), "pglite.wasm");
  const [code] = await once(new Worker(COMPILER, { eval: true, workerData }), "message");
  return code;
}
