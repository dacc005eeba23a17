import { fdatasyncSync, fsyncSync } from "node:fs";
import { resolve } from "node:path";
import { syncDirectory } from "./cluster-folders";

// The engine runs on an emulated file system whose fsync and fdatasync do nothing. These two
// functions turn each into a sync on the host that has finished when the engine's call returns.

/** Ends the process, or returns the result that the engine's call shall have. */
export type DurabilityFailureHandler = (error: unknown) => number;

/** As much of the engine's runtime as is used here. None of it is a published interface. */
export interface EngineRuntime {
  FS?: { getStream(descriptor: number): EngineStream | null | undefined };
  /** The adaptor between the emulated files and the host's. */
  NODEFS?: {
    stream_ops: StreamOperations;
    realPath?(node: unknown): string;
    /** Turns the host's errors into the runtime's. */
    tryFSOperation?(operation: () => void): void;
  };
}

interface EngineStream {
  node: unknown;
  /** The host's descriptor. A stream on a directory may have none. */
  nfd?: number;
  stream_ops?: StreamOperations;
}

interface StreamOperations {
  fsync?(stream: EngineStream): number;
  fdatasync?(stream: EngineStream): number;
}

/** The runtime's own fdatasync never asks the stream; the one installed here does. */
export function installFdatasyncDurability(
  imports: WebAssembly.Imports,
  runtime: () => EngineRuntime | undefined,
  enabled: () => boolean,
  onFailure: DurabilityFailureHandler,
) {
  const systemCalls = imports.env;
  const pretendedSync = systemCalls?.__syscall_fdatasync;
  if (!systemCalls || typeof pretendedSync !== "function") {
    throw missingInternal("fdatasync system call");
  }

  const realSync = (descriptor: number) => {
    if (!enabled()) return pretendedSync(descriptor);
    try {
      const files = runtime()?.FS;
      if (!files) throw new Error("PGlite fdatasync ran before its filesystem was ready.");
      const stream = files.getStream(descriptor);
      if (!stream?.stream_ops?.fdatasync)
        throw new Error("PGlite stream durability is unavailable.");
      return stream.stream_ops.fdatasync(stream);
    } catch (error) {
      return onFailure(error);
    }
  };
  // The runtime reads a call's signature from a property of the function.
  systemCalls.__syscall_fdatasync = Object.assign(realSync, pretendedSync);
}

export function installFileSystemDurability(
  { NODEFS: adaptor }: EngineRuntime,
  enabled: () => boolean,
  onFailure: DurabilityFailureHandler,
) {
  if (!adaptor?.realPath || !adaptor.tryFSOperation) throw missingInternal("host file adaptor");
  const { stream_ops: operations, realPath, tryFSOperation } = adaptor;

  // Its errors reach `onFailure` through the system call above.
  operations.fdatasync = ({ nfd }) => {
    if (!enabled()) return 0;
    tryFSOperation(() => {
      if (nfd === undefined) throw new Error("PGlite tried to fdatasync a directory stream.");
      fdatasyncSync(nfd);
    });
    return 0;
  };

  operations.fsync = ({ nfd, node }) => {
    if (!enabled()) return 0;
    try {
      if (nfd !== undefined) fsyncSync(nfd);
      else syncDirectory(resolve(realPath(node)), "tried to directory-sync a file");
      return 0;
    } catch (error) {
      return onFailure(error);
    }
  };
}

/** For a version of the engine that can't be made durable: better no start than silent loss. */
export function missingInternal(piece: string) {
  return new Error(`PGlite has no ${piece}; durability internals are unavailable.`);
}
