import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { Worker } from "node:worker_threads";
import type { PGliteOptions } from "@electric-sql/pglite";

/** The engine's WebAssembly, and the files of PostgreSQL's installation. */
export type EngineCode = Pick<PGliteOptions, "pgliteWasmModule" | "fsBundle">;

// Left to itself, V8 compiles each function at its first call, on the thread that waits for it.
// The flag holds for the whole process, and Node's own modules load more slowly under it, so it is
// put back at once.
const LOADER = `
  const { readFileSync } = process.getBuiltinModule("node:fs");
  const { setFlagsFromString } = process.getBuiltinModule("node:v8");
  const { parentPort, workerData: paths } = process.getBuiltinModule("node:worker_threads");
  const bytes = readFileSync(paths.program);
  let program;
  setFlagsFromString("--no-wasm-lazy-compilation");
  try {
    program = new WebAssembly.Module(bytes);
  } finally {
    setFlagsFromString("--wasm-lazy-compilation");
  }
  const files = readFileSync(paths.files).buffer;
  parentPort.postMessage({ program, files }, [files]);`;

let loaded: Promise<EngineCode> | undefined;

/**
 * Read and compiled once, and on other threads. What is missing from it the engine loads by itself,
 * and reports what is wrong with it.
 */
export function loadEngineCode() {
  loaded ??= load().catch(() => ({}));
  return loaded;
}

async function load(): Promise<EngineCode> {
  const folder = dirname(createRequire(import.meta.url).resolve("@electric-sql/pglite"));
  const paths = { program: join(folder, "pglite.wasm"), files: join(folder, "pglite.data") };
  const loader = new Worker(LOADER, { eval: true, workerData: paths });
  const [{ program, files }] = await once(loader, "message");
  return { pgliteWasmModule: program, fsBundle: new BytesReadAhead(paths.files, files) };
}

/** An engine keeps the bytes that it gets, so only the first has these. A plain blob would copy. */
class BytesReadAhead extends Blob {
  constructor(
    private readonly path: string,
    private readAhead: ArrayBuffer | undefined,
  ) {
    super([]);
  }

  override async arrayBuffer() {
    const bytes = this.readAhead;
    this.readAhead = undefined;
    return bytes ?? (await readFile(this.path)).buffer;
  }
}
