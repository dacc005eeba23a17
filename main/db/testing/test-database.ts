import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { beforeEach } from "vitest";
import { unlessAbsent } from "../../frame/storage-errors";
import { closeDatabase, initDatabase } from "../database";
import { Engine } from "../engine";
import { MIGRATIONS, migrationChecksum, runMigrations } from "../migrations";
import type { Migration } from "../migrations/migration";

/**
 * Gives each test of the file, or of the `describe` it is called in, a fresh and fully migrated
 * database in memory, which is what `getDb()` and `getPglite()` answer. Call it before other hooks
 * that need the database: it then opens first and closes last.
 */
export function useTestDatabase() {
  beforeEach(async () => {
    await initDatabase({ openEngine: openTestEngine });
    return closeDatabase;
  });
}

/** An engine in memory that has had `migrations` applied. The caller closes it. */
export async function openTestEngine(migrations = MIGRATIONS): Promise<Engine> {
  const dump = dumps.get(migrations) ?? (await migratedDump(migrations));
  dumps.set(migrations, dump);
  // A real Blob would copy the whole dump each time that it is asked for it.
  const loadDataDir = Object.assign(new Blob(), { arrayBuffer: async () => dump });
  const engine = new Engine({ ...SMALL_ENGINE, loadDataDir });
  await engine.waitReady;
  return engine;
}

const dumps = new WeakMap<readonly Migration[], ArrayBuffer>();

// An engine clears all of its page cache as it starts, and here every test starts one.
const SMALL_ENGINE = { pageCache: "4MB" };

/** Creating a cluster takes seconds, so all test files and all runs share one dump of it. */
async function migratedDump(migrations: readonly Migration[]): Promise<ArrayBuffer> {
  const path = dumpPath(migrations);
  const cached = unlessAbsent(() => readFileSync(path));
  if (cached) return new Uint8Array(cached).buffer;

  const dump = await createDump(migrations);
  // Several workers may get here at once. Each renames a whole dump into place; any will do.
  const partialPath = `${path}.${crypto.randomUUID()}.partial`;
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(partialPath, new Uint8Array(dump));
  renameSync(partialPath, path);
  return dump;
}

async function createDump(migrations: readonly Migration[]) {
  const engine = new Engine({ ...SMALL_ENGINE, initDbStartParams: ["--wal-segsize=1"] });
  try {
    await runMigrations(engine, { migrations });
    // Two thirds of a cluster's files are these templates, which no test needs.
    for (const template of ["template0", "template1"]) {
      await engine.exec(`ALTER DATABASE ${template} IS_TEMPLATE false`);
      await engine.exec(`DROP DATABASE ${template}`);
    }
    return await (await engine.dumpDataDir("none")).arrayBuffer();
  } finally {
    await engine.close();
  }
}

function dumpPath(migrations: readonly Migration[]) {
  const packages = fileURLToPath(new URL("../../../node_modules", import.meta.url));
  const engineManifest = readFileSync(join(packages, "@electric-sql/pglite/package.json"), "utf8");
  const key = migrationChecksum(JSON.stringify([engineManifest, migrations]));
  return join(packages, ".cache", "tolmira-test-databases", `${key}.tar`);
}
