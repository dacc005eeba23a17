import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import {
  type EngineRuntime,
  installFdatasyncDurability,
  installFileSystemDurability,
} from "./sync-redirections";

const FAILED = 29;

/** A runtime whose descriptor 1 is a stream on `path` that has no descriptor on the host. */
function redirectedRuntime({ path = temporaryFolder(), enabled = true, started = true } = {}) {
  const failures: string[] = [];
  const onFailure = (error: unknown) => {
    failures.push(String(error));
    return FAILED;
  };
  const operations: NonNullable<EngineRuntime["NODEFS"]>["stream_ops"] = {};
  const stream = { node: path, stream_ops: operations };
  const runtime: EngineRuntime = {
    FS: { getStream: (descriptor) => (descriptor === 1 ? stream : null) },
    NODEFS: {
      stream_ops: operations,
      realPath: String,
      tryFSOperation: (operation) => operation(),
    },
  };
  const env = { __syscall_fdatasync: (_descriptor: number) => 0 };
  installFdatasyncDurability(
    { env },
    () => (started ? runtime : undefined),
    () => enabled,
    onFailure,
  );
  installFileSystemDurability(runtime, () => enabled, onFailure);
  return { failures, fdatasync: env.__syscall_fdatasync, fsync: () => operations.fsync?.(stream) };
}

it.each([
  { started: false, descriptor: 1, message: "fdatasync ran before its filesystem was ready." },
  { started: true, descriptor: 2, message: "stream durability is unavailable." },
  { started: true, descriptor: 1, message: "tried to fdatasync a directory stream." },
])("never passes off a data sync as done: $message", ({ started, descriptor, message }) => {
  const { fdatasync, failures } = redirectedRuntime({ started });
  expect(fdatasync(descriptor)).toBe(FAILED);
  expect(failures).toEqual([`Error: PGlite ${message}`]);
});

it("syncs a folder by its path, and nothing else that way", () => {
  expect(redirectedRuntime().fsync()).toBe(0);

  const path = join(temporaryFolder(), "file");
  writeFileSync(path, "");
  const { fsync, failures } = redirectedRuntime({ path });
  expect(fsync()).toBe(FAILED);
  expect(failures).toEqual([`Error: PGlite tried to directory-sync a file: ${path}`]);
});

it("leaves the disk alone while durability is off", () => {
  const { fsync, fdatasync } = redirectedRuntime({ path: "/nowhere", enabled: false });
  expect([fsync(), fdatasync(1)]).toEqual([0, 0]);
});

it("refuses an engine that it can't hook into", () => {
  const [enabled, onFailure] = [() => true, () => FAILED];
  const unavailable = /durability internals are unavailable\.$/;
  expect(() => installFdatasyncDurability({ env: {} }, () => ({}), enabled, onFailure)).toThrow(
    unavailable,
  );
  expect(() => installFileSystemDurability({}, enabled, onFailure)).toThrow(unavailable);
});
