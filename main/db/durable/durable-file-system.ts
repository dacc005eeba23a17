import type { PGlite } from "@electric-sql/pglite";
import { NodeFS } from "@electric-sql/pglite/nodefs";
import {
  type DurabilityFailureHandler,
  type EngineRuntime,
  installFdatasyncDurability,
  installFileSystemDurability,
  missingInternal,
} from "./sync-redirections";

interface DurabilityOptions {
  durabilityInitiallyEnabled?: boolean;
  onDurabilityFailure?: DurabilityFailureHandler;
}

type StartOptions = Parameters<NodeFS["init"]>[1];

/** The engine's file layer over a host folder, in which a sync really reaches the disk. */
export class DurableFileSystem extends NodeFS {
  #durabilityEnabled: boolean;
  readonly onDurabilityFailure: DurabilityFailureHandler;

  constructor(
    dataDir: string,
    {
      durabilityInitiallyEnabled = true,
      onDurabilityFailure = terminateForDurabilityFailure,
    }: DurabilityOptions = {},
  ) {
    super(dataDir);
    this.#durabilityEnabled = durabilityInitiallyEnabled;
    this.onDurabilityFailure = onDurabilityFailure;
  }

  /** There is no way back: only a cluster that is still being created may skip its syncs. */
  enableDurability() {
    this.#durabilityEnabled = true;
  }

  override async init(engine: PGlite, options: StartOptions) {
    const { emscriptenOpts } = await super.init(engine, options);
    const { instantiateWasm, preRun = [] } = emscriptenOpts;
    if (!instantiateWasm) throw missingInternal("runtime instantiation hook");

    const enabled = () => this.#durabilityEnabled;
    let runtime: EngineRuntime | undefined;
    const redirected: StartOptions = {
      ...emscriptenOpts,
      instantiateWasm: (imports: WebAssembly.Imports, receiveInstance: () => void) => {
        installFdatasyncDurability(imports, () => runtime, enabled, this.onDurabilityFailure);
        return instantiateWasm(imports, receiveInstance);
      },
      preRun: [
        ...preRun,
        (started) => {
          runtime = started as unknown as EngineRuntime;
          installFileSystemDurability(runtime, enabled, this.onDurabilityFailure);
        },
      ],
    };
    return { emscriptenOpts: redirected };
  }
}

/**
 * After a failed sync nobody knows what is on the disk, and a second try may report a success that
 * isn't one. Only the engine's crash recovery, at the next start, can tell.
 */
function terminateForDurabilityFailure(error: unknown): never {
  try {
    console.error(
      "Tolmira database durability failed; terminating immediately for safe recovery.",
      error,
    );
  } finally {
    process.exit(1);
  }
}
