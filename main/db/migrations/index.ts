/*
 * Brings a database up to the given list of migrations, with the `_migrations` table as its memory
 * of what has run. The recorded ids and checksums are read once, before the loop; each migration
 * is then run, given its missing checksum, or compared by checksum. The work goes strictly in list
 * order, one at a time, so a later migration can build on the tables of an earlier one.
 */
import { createHash } from "node:crypto";
import type { PGlite } from "@electric-sql/pglite";
import { MIGRATIONS } from "./history";
import type { Migration } from "./migration";

export { MIGRATIONS };

export class MigrationDriftError extends Error {
  override name = "MigrationDriftError";

  constructor(readonly migrationId: string) {
    super(
      `Migration ${migrationId} was already applied with different SQL. Applied migrations are ` +
        "immutable; revert the edit and add the next numbered migration instead.",
    );
  }
}

/**
 * Applies every migration that the database doesn't record yet, each whole or not at all, and stops
 * at the first failure. Records that a newer version of the application wrote are left alone.
 */
export async function runMigrations(engine: PGlite, { migrations = MIGRATIONS } = {}) {
  const recorded = await readRecordedChecksums(engine);
  assertUniqueIds(migrations);

  for (const migration of migrations) {
    const checksum = migrationChecksum(migration.sql);
    // `undefined` means there is no row, so the SQL has not been committed here; `null` means a
    // row from before checksums were kept. A plain falsy test would merge the two and run old SQL
    // a second time.
    const recordedChecksum = recorded.get(migration.id);
    if (recordedChecksum === undefined) await apply(engine, migration, checksum);
    else if (recordedChecksum === null) await adoptChecksum(engine, migration, checksum);
    else if (recordedChecksum !== checksum) throw new MigrationDriftError(migration.id);
  }
}

/**
 * Hashes the exact text, so even a changed space or line ending in a migration counts as drift.
 */
export function migrationChecksum(sql: string): string {
  return createHash("sha256").update(sql, "utf8").digest("hex");
}

async function readRecordedChecksums(engine: PGlite) {
  await engine.exec(`
    CREATE TABLE IF NOT EXISTS _migrations (
      id TEXT PRIMARY KEY,
      applied_at TIMESTAMPTZ NOT NULL DEFAULT now()
    )`);
  // The earliest databases have the table without this column.
  await engine.exec("ALTER TABLE _migrations ADD COLUMN IF NOT EXISTS checksum TEXT");
  const { rows } = await engine.query<{ id: string; checksum: string | null }>(
    "SELECT id, checksum FROM _migrations",
  );
  return new Map(rows.map(({ id, checksum }) => [id, checksum]));
}

function assertUniqueIds(migrations: readonly Migration[]) {
  const ids = migrations.map(({ id }) => id);
  // `indexOf` gives the first position of an id, so for a, b, a the third entry has 0 < 2 and is
  // reported.
  const repeated = ids.find((id, index) => ids.indexOf(id) < index);
  if (repeated !== undefined) throw new Error(`Duplicate migration id: ${repeated}`);
}

async function apply(engine: PGlite, { id, description, sql }: Migration, checksum: string) {
  console.info(`[migrations] Applying ${id}: ${description}`);
  // The SQL and its record commit together: if either fails, neither stays, and the next run tries
  // this migration again.
  await engine.transaction(async (tx) => {
    await tx.exec(sql);
    await tx.query("INSERT INTO _migrations (id, checksum) VALUES ($1, $2)", [id, checksum]);
  });
}

async function adoptChecksum(engine: PGlite, { id }: Migration, checksum: string) {
  console.warn(
    `[migrations] Adopting checksum ${checksum} for ${id}, which was applied before checksum ` +
      "tracking existed. Its current SQL is now canonical and drift can no longer be detected for " +
      "it. If you did not expect this, the migration may have been edited after it was applied.",
  );
  await engine.query("UPDATE _migrations SET checksum = $2 WHERE id = $1", [id, checksum]);
}
