import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { Worker } from "node:worker_threads";
import type { PGliteOptions } from "@electric-sql/pglite";

/** The engine's WebAssembly, and the files of PostgreSQL's installation. */
export type EngineCode = Pick<PGliteOptions, "pgliteWasmModule" | "fsBundle">;

const LOADER = `
  const { readFileSync } = process.getBuiltinModule("node:fs");
  const { parentPort, workerData: paths } = process.getBuiltinModule("node:worker_threads");
  const program = new WebAssembly.Module(readFileSync(paths.program));
  const files = readFileSync(paths.files).buffer;
  parentPort.postMessage({ program, files }, [files]);`;

let loaded: Promise<EngineCode> | undefined;

/**
 * Read and compiled once, by the only thread that the host ever starts, while the rest of it loads.
 * All other work stays on the event loop. What is missing from the code the engine loads by itself,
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
