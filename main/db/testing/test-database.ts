import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { beforeEach } from "vitest";
import { closeDatabase, initDatabase } from "../../database";
import { hasErrorCode } from "../../storage/storage-errors";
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
  const engine = new Engine({ ...SMALL_ENGINE, loadDataDir: await migratedCluster(migrations) });
  await engine.waitReady;
  return engine;
}

// Clearing the default 128 MB of buffers is half of the time that an engine takes to start.
const SMALL_ENGINE = { startParams: [...Engine.defaultStartParams, "-c", "shared_buffers=4MB"] };

/** Creating a cluster takes seconds, so all test files and all runs share one dump of it. */
async function migratedCluster(migrations: readonly Migration[]): Promise<Blob> {
  const path = await dumpPath(migrations);
  try {
    return new Blob([await readFile(path)]);
  } catch (error) {
    if (!hasErrorCode(error, "ENOENT")) throw error;
  }

  await using engine = new Engine({ ...SMALL_ENGINE, initDbStartParams: ["--wal-segsize=1"] });
  await runMigrations(engine, { migrations });
  const dump = await engine.dumpDataDir("none");

  // Several workers may get here at once. Each renames a whole dump into place; any will do.
  const partialPath = `${path}.${crypto.randomUUID()}.partial`;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(partialPath, new Uint8Array(await dump.arrayBuffer()));
  await rename(partialPath, path);
  return dump;
}

async function dumpPath(migrations: readonly Migration[]) {
  const engineFolder = join(
    dirname(createRequire(import.meta.url).resolve("@electric-sql/pglite")),
    "..",
  );
  const engineManifest = await readFile(join(engineFolder, "package.json"), "utf8");
  const key = migrationChecksum(JSON.stringify([engineManifest, migrations]));
  return join(engineFolder, "../../.cache/tolmira-test-database", `${key}.tar`);
}
