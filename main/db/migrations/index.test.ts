/*
 * Tests runMigrations with small migrations that each create a table, so the tables found
 * afterwards show which ones were committed. Each test has an engine of its own, and the "new"
 * prefix keeps its tables apart from those of the real history.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Engine } from "../engine";
import { columnOf } from "../testing/rows";
import { openTestEngine } from "../testing/test-database";
import { MIGRATIONS, migrationChecksum, runMigrations } from "./index";

let engine: Engine;

beforeEach(async () => {
  engine = await openTestEngine();
  // Vitest calls a function returned from beforeEach after the test, even a failed one.
  return () => {
    vi.restoreAllMocks();
    return engine.close();
  };
});

/**
 * The extra SQL comes after CREATE TABLE, so an error in it shows whether the table is rolled back
 * too. It also changes the checksum while the id stays the same.
 */
const table = (name: string, more = "") => ({
  id: name,
  description: `Add ${name}`,
  sql: `CREATE TABLE ${name} (n INTEGER);${more}`,
});
const run = (...migrations: ReturnType<typeof table>[]) => runMigrations(engine, { migrations });
const newTables = () =>
  columnOf(engine, "SELECT tablename FROM pg_tables WHERE tablename LIKE 'new%' ORDER BY 1");

it("applies each migration once, and ignores records that it doesn't know", async () => {
  const info = vi.spyOn(console, "info");
  await run(table("new_b"));
  await run(table("new_b"), table("new_a"));

  // The second run logs new_a only, and it runs after new_b, so the list decides the order and not
  // the id.
  expect(info.mock.calls).toEqual([
    ["[migrations] Applying new_b: Add new_b"],
    ["[migrations] Applying new_a: Add new_a"],
  ]);
  expect(await newTables()).toEqual(["new_a", "new_b"]);
});

it("rolls a failed migration back whole, keeps those before it, and goes on from there", async () => {
  // 22012 is PostgreSQL's code for division by zero. The failure also keeps new_c from being
  // reached.
  await expect(
    run(table("new_a"), table("new_b", "SELECT 1 / 0"), table("new_c")),
  ).rejects.toMatchObject({ code: "22012" });
  expect(await newTables()).toEqual(["new_a"]);

  await run(table("new_a"), table("new_b"), table("new_c"));
  expect(await newTables()).toEqual(["new_a", "new_b", "new_c"]);
});

it("stops at a migration that has changed by one blank, until the change is undone", async () => {
  await run(table("new_b"));

  await expect(run(table("new_a"), table("new_b", " "), table("new_c"))).rejects.toMatchObject({
    name: "MigrationDriftError",
    migrationId: "new_b",
    message:
      "Migration new_b was already applied with different SQL. Applied migrations are immutable; revert the edit and add the next numbered migration instead.",
  });
  // new_a stands ahead of the changed migration, so it is applied before the mismatch stops the
  // run.
  expect(await newTables()).toEqual(["new_a", "new_b"]);
  await run(table("new_a"), table("new_b"));
});

it("applies nothing when an id is repeated", async () => {
  // new_b is the first id to come up twice, so the error names it. Even new_a, which stands before
  // it, isn't created: ids are checked before any SQL runs.
  await expect(
    run(...["new_a", "new_b", "new_b", "new_a"].map((name) => table(name))),
  ).rejects.toThrow("Duplicate migration id: new_b");
  expect(await newTables()).toEqual([]);
});

it("adopts the checksums of a database from before there were any, warning once for each", async () => {
  await engine.exec("ALTER TABLE _migrations DROP COLUMN checksum");
  const warn = vi.spyOn(console, "warn");
  // The first run stores the missing checksums with a warning for each; the second finds them and
  // stays silent, so the count isn't doubled.
  await runMigrations(engine);
  await runMigrations(engine);

  expect(warn).toHaveBeenCalledTimes(MIGRATIONS.length);
  expect(await columnOf(engine, "SELECT checksum FROM _migrations ORDER BY id")).toEqual(
    MIGRATIONS.map(({ sql }) => migrationChecksum(sql)),
  );
});
