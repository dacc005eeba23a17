import fs, {
  cpSync,
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { beforeAll, describe, expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { launchChild } from "../../frame/child-processes";
import type { Engine } from "../engine";
import { runMigrations } from "../migrations";
import type { Mishap } from "../testing/doomed-writer";
import {
  createDurableEngine,
  type EngineFactory,
  openDurableDatabase,
} from "./open-durable-database";

const STAGING = ".pglite.initializing";

let template: string;

beforeAll(async () => {
  const parent = mkdtempSync(join(tmpdir(), "tolmira-cluster-"));
  template = join(parent, "pglite");
  await (await openDurableDatabase(template)).close();
  return () => rmSync(parent, { recursive: true });
});

function place({ withCluster = false } = {}) {
  const parent = temporaryFolder();
  const dataDir = join(parent, "pglite");
  if (withCluster) cpSync(template, dataDir, { recursive: true });
  return { parent, dataDir, staging: join(parent, STAGING) };
}

async function open(dataDir: string, createEngine?: EngineFactory) {
  const engine = await openDurableDatabase(dataDir, createEngine);
  onTestFinished(() => engine.close());
  return engine;
}

/** The inode of everything that is synced on the host from now on. */
function watchSyncs(operations: ("fsync" | "fsyncSync" | "fdatasyncSync")[], onSync = () => {}) {
  const inodes: number[] = [];
  const spies = operations.map((operation) => {
    const sync: (descriptor: number, done: fs.NoParamCallback) => void = fs[operation];
    return vi
      .spyOn(fs, operation)
      .mockImplementation((descriptor: number, done?: fs.NoParamCallback) => {
        onSync();
        inodes.push(fs.fstatSync(descriptor).ino);
        sync(descriptor, done as fs.NoParamCallback);
      });
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    for (const spy of spies) spy.mockRestore();
    syncBuiltinESMExports();
  });
  return inodes;
}

const inodeOf = (...path: string[]) => fs.statSync(join(...path)).ino;

describe("an existing cluster", () => {
  it("syncs every commit, and the files and folders of a checkpoint, on the host", async () => {
    const { dataDir } = place({ withCluster: true });
    const engine = await open(dataDir);
    expect((await engine.query("SHOW fsync")).rows).toEqual([{ fsync: "on" }]);
    await engine.exec("CREATE TABLE numbers (n INTEGER)");
    const [dataSyncs, syncs] = [watchSyncs(["fdatasyncSync"]), watchSyncs(["fsyncSync"])];

    for (let n = 1; n <= 10; n++) {
      await engine.query("INSERT INTO numbers VALUES ($1)", [n]);
      expect(dataSyncs).toHaveLength(n);
    }

    await engine.exec("CHECKPOINT");
    const { rows } = await engine.query<{ path: string }>(
      "SELECT pg_relation_filepath('numbers') AS path",
    );
    expect(syncs).toContain(inodeOf(dataDir, String(rows[0]?.path)));
    expect(syncs).toContain(inodeOf(dataDir, "pg_xact"));
  });

  it("loses a leftover staging folder, and has the vector extension at hand", async () => {
    const { parent, dataDir, staging } = place({ withCluster: true });
    mkdirSync(join(staging, "base"), { recursive: true });
    const engine = await open(dataDir);

    expect(readdirSync(parent)).toEqual(["pglite"]);
    await engine.exec("CREATE EXTENSION vector");
  });

  it("does not take a user's text for the engine's last words", async () => {
    const engine = await open(place({ withCluster: true }).dataDir);
    const line = "2030-01-01 10:00:00.000 UTC [42] PANIC:  at the disco";
    await expect(engine.query("SELECT $1::TEXT::INTEGER", [`${line}\n${line}`])).rejects.toThrow(
      "invalid input",
    );
    expect(engine.fatalReason).toBeUndefined();
  });

  it("names the file system's reason, such as a full disk", async () => {
    const write = vi.spyOn(fs, "writeSync").mockImplementation(() => {
      throw Object.assign(new Error("No space left on device"), { code: "ENOSPC" });
    });
    onTestFinished(() => write.mockRestore());
    await expect(openDurableDatabase(place().dataDir)).rejects.toThrow(/initializing: ENOSPC$/);
  });

  it("says what is damaged, and replaces nothing", async () => {
    const { dataDir } = place({ withCluster: true });
    const control = join(dataDir, "global", "pg_control");
    writeFileSync(control, "junk");

    await expect(open(dataDir)).rejects.toThrow(
      `PGlite could not open the database in ${dataDir}: could not read file "global/pg_control"`,
    );
    expect(fs.readFileSync(control, "utf8")).toBe("junk");
  });
});

type Place = ReturnType<typeof place>;

it.each<[string, (place: Place) => unknown, string]>([
  [
    "a missing parent",
    ({ parent }) => rmSync(parent, { recursive: true }),
    "parent directory does not exist",
  ],
  [
    "data without a version",
    ({ dataDir }) => rmSync(join(dataDir, "PG_VERSION")),
    "data is missing PG_VERSION",
  ],
  [
    "a version file with a second name",
    ({ parent, dataDir }) => linkSync(join(dataDir, "PG_VERSION"), join(parent, "twin")),
    "PG_VERSION is not a regular file",
  ],
  [
    "a link to a cluster",
    ({ parent, dataDir }) => {
      renameSync(dataDir, join(parent, "elsewhere"));
      symlinkSync("elsewhere", dataDir);
    },
    "bootstrap path is not a directory",
  ],
  [
    "a link as the staging folder",
    ({ dataDir, staging }) => symlinkSync(dataDir, staging),
    "bootstrap path is not a directory",
  ],
])("refuses %s and touches nothing", async (_name, damage, message) => {
  const where = place();
  mkdirSync(join(where.dataDir, "base"), { recursive: true });
  writeFileSync(join(where.dataDir, "PG_VERSION"), "19\n");
  damage(where);
  const listing = () => existsSync(where.parent) && readdirSync(where.parent, { recursive: true });
  const before = listing();

  await expect(open(where.dataDir)).rejects.toThrow(`PGlite ${message}: ${where.parent}`);
  expect(listing()).toEqual(before);
});

describe("the first creation", () => {
  /** Finds the template in the staging folder, which saves the seconds of writing a cluster. */
  const fromTemplate =
    (tamper: (engine: Engine, staging: string) => void = () => {}): EngineFactory =>
    (folder, fileSystem) => {
      if (!folder.endsWith(STAGING)) return createDurableEngine(folder, fileSystem);
      cpSync(template, folder, { recursive: true });
      const engine = createDurableEngine(folder, fileSystem);
      tamper(engine, folder);
      return engine;
    };

  it("replaces an empty folder, syncing all of the cluster before it gets its name", async () => {
    const { parent, dataDir, staging } = place();
    mkdirSync(dataDir);
    let stagedSyncCount = 0;
    const syncs = watchSyncs(["fsync", "fsyncSync"], () => {
      if (existsSync(staging)) stagedSyncCount = syncs.length + 1;
    });
    await open(dataDir, fromTemplate());

    const stagedSyncs = new Set(syncs.slice(0, stagedSyncCount));
    const entries = readdirSync(join(template, "base", "1")).map((name) => `base/1/${name}`);
    const unsynced = [".", "PG_VERSION", "base", ...entries].filter(
      (entry) => !stagedSyncs.has(inodeOf(dataDir, entry)),
    );
    expect(unsynced).toEqual([]);
    expect(syncs[stagedSyncCount]).toBe(inodeOf(parent));
  });

  it("fails on a link inside the new cluster", async () => {
    const { parent, dataDir, staging } = place();
    const plantLink = () => symlinkSync(parent, join(staging, "link"));

    await expect(open(dataDir, fromTemplate(plantLink))).rejects.toThrow(
      `PGlite data contains an unsafe entry: ${join(staging, "link")}`,
    );
    expect(readdirSync(parent)).toEqual([STAGING]);
  });

  it("closes the engine after a failure, and tells of both when that fails too", async () => {
    const failTwice = (engine: Engine) => {
      const close = engine.close.bind(engine);
      engine.exec = () => Promise.reject(new Error("no checkpoint"));
      engine.close = () => close().then(() => Promise.reject(new Error("stuck")));
    };

    await expect(open(place().dataDir, fromTemplate(failTwice))).rejects.toMatchObject({
      message: "PGlite bootstrap and cleanup both failed",
      errors: [{ message: "no checkpoint" }, { message: "stuck" }],
    });
  });
});

describe("a process that ends badly", () => {
  async function runWriter(dataDir: string, mishap: Mishap) {
    const program = fileURLToPath(new URL("../testing/doomed-writer.ts", import.meta.url));
    const output = { stdout: [] as string[], stderr: [] as string[] };
    const writer = launchChild({
      name: "writer",
      command: process.execPath,
      args: ["--import", "tsx", program, dataDir, mishap],
      onLine: (line, stream) => {
        output[stream].push(line);
        if (line === "50") writer.signal("SIGKILL");
      },
    });
    onTestFinished(() => writer.signal("SIGKILL"));
    // Unlike "exit", this comes after the last line of output.
    await new Promise((resolve) => writer.process.once("close", resolve));
    return {
      ...(await writer.exited),
      acknowledged: output.stdout.map(Number),
      log: output.stderr.join("\n"),
    };
  }

  async function storedNumbers(dataDir: string) {
    const engine = await open(dataDir);
    const { rows } = await engine.query<{ n: number }>("SELECT n FROM numbers ORDER BY n");
    return rows.map(({ n }) => n);
  }

  it("keeps every acknowledged row when it is killed while committing", async () => {
    const { dataDir } = place({ withCluster: true });
    const { signal, acknowledged } = await runWriter(dataDir, "none");

    expect(signal).toBe("SIGKILL");
    expect((await storedNumbers(dataDir)).slice(0, acknowledged.length)).toEqual(acknowledged);
  });

  it("can be followed by another when it was killed before it had filled its lock file", async () => {
    const { dataDir } = place({ withCluster: true });
    writeFileSync(join(dataDir, "postmaster.pid"), "");
    await open(dataDir);
  });

  it("leaves no cluster when it is killed during the creation, which then starts over", async () => {
    const { parent, dataDir } = place();
    expect(await runWriter(dataDir, "killed-while-creating")).toMatchObject({ signal: "SIGKILL" });
    expect(readdirSync(parent)).toEqual([STAGING]);

    const engine = await open(dataDir);
    expect(readdirSync(parent)).toEqual(["pglite"]);

    await runMigrations(engine);
    const syncs = watchSyncs(["fsyncSync"]);
    await engine.exec("CHECKPOINT");
    expect(syncs.length, "syncs that the first quit would wait for").toBeLessThan(50);
  }, 180_000);

  it.each(["failing-sync", "full-disk"] as const)(
    "ends at once on a %s, without acknowledging the row",
    async (mishap) => {
      const { dataDir } = place({ withCluster: true });
      const { code, acknowledged, log } = await runWriter(dataDir, mishap);

      expect({ code, acknowledged }).toEqual({ code: 1, acknowledged: [1, 2, 3] });
      expect(log).toContain(
        "Tolmira database durability failed; terminating immediately for safe recovery.",
      );
      expect((await storedNumbers(dataDir)).slice(0, 3)).toEqual([1, 2, 3]);
    },
  );
});
