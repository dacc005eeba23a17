/*
 * Compares the typed Drizzle tables with the catalog of a live database, then checks the rows that
 * the database starts with and the notifications it sends. The tests reach the database through
 * `getDb` for typed queries and through `getPglite` for raw SQL and listening. A column that is
 * added to the migrations but not to the typed tables, or the other way round, fails the first
 * test.
 */
import { is, SQL } from "drizzle-orm";
import { getTableConfig, PgDialect, type PgTable } from "drizzle-orm/pg-core";
import { expect, it } from "vitest";
import { getDb, getPglite } from "./database";
import * as schema from "./schema";
import { columnOf, insertWithId } from "./testing/rows";
import { useTestDatabase } from "./testing/test-database";

useTestDatabase();

it("mirrors every column of the migrated database, in order", async () => {
  // Takes each export of the schema module for a table, so a helper or constant exported from
  // there would break this line.
  const typed = Object.values<PgTable>(schema).map(getTableConfig);
  // `_migrations` has no typed table, so its name is added by hand. Both lists are sorted because
  // the catalog query promises no order.
  expect(
    await columnOf(getPglite(), "SELECT tablename FROM pg_tables WHERE schemaname = 'public'").then(
      (names) => names.sort(),
    ),
  ).toEqual(["_migrations", ...typed.map(({ name }) => name)].sort());

  for (const { name, columns } of typed) {
    const { rows } = await getPglite().query<{
      name: string;
      type: string;
      notNull: boolean;
      default: string | null;
    }>(
      `SELECT attname AS name, format_type(atttypid, atttypmod) AS type, attnotnull AS "notNull",
              pg_get_expr(adbin, adrelid) AS default
       FROM pg_attribute LEFT JOIN pg_attrdef ON (adrelid, adnum) = (attrelid, attnum)
       WHERE attrelid = $1::regclass AND attnum > 0 ORDER BY attnum`,
      [name],
    );
    // The engine prints a text default as `'auto'::text`, of which the pattern keeps `auto`. A
    // column without a default has null, which `?.` turns into the undefined that `defaultText`
    // gives.
    const stored = rows.map((row) => ({
      ...row,
      default: row.default?.replace(/^'(.*)'::.*/, "$1"),
    }));
    const declared = columns.map((column) => ({
      name: column.name,
      type: column.getSQLType(),
      notNull: column.notNull,
      default: defaultText(column.default),
    }));
    expect(declared, name).toEqual(stored);
  }
});

it("starts with the preferences and the instruments ready for use", async () => {
  const db = getDb();
  expect(await db.select().from(schema.appPreferences)).toEqual([
    {
      id: 1,
      theme: "tolmira",
      onboardingCompletedAt: null,
      mcpEnabled: false,
      mcpAllowCloud: false,
      notificationsEnabled: false,
      defaultCloudGenerationProvider: null,
      analyticsEnabled: true,
    },
  ]);
  const strengths = { noteStrength: 2.4, drumStrength: 4, midiInputMode: "computer" };
  expect(await db.select().from(schema.jamSettings)).toMatchObject([
    { ...strengths, styleStrength: 1.6 },
  ]);
  expect(await db.select().from(schema.vorelSettings)).toMatchObject([
    { ...strengths, promptStrength: 1.6 },
  ]);
  expect(await db.select().from(schema.colliderSettings)).toMatchObject([
    { physicsSpeed: 0.125, midiInputMode: "off" },
  ]);
  expect(await db.$count(schema.vorelPromptNodes)).toBe(2);

  const nodes = await db
    .select()
    .from(schema.colliderPromptNodes)
    .orderBy(schema.colliderPromptNodes.sortOrder);
  expect(nodes.map(({ x, y, colorIndex }) => [x, y, colorIndex])).toEqual([
    [0.5, 0.2, 0],
    [0.76, 0.65, 1],
    [0.24, 0.65, 2],
  ]);
  expect(new Set(nodes.map(({ promptText }) => promptText)).size).toBe(3);
});

it("announces each notification when it is committed, and only then", async () => {
  const engine = getPglite();
  const notice = { level: "info", title: "Done", message: "" };
  const heard: string[] = [];
  await engine.listen("tolmira_notification", (id) => heard.push(id));

  await engine.transaction(async (tx) => {
    await insertWithId(tx, "notifications", notice);
    await tx.rollback();
  });
  const ids = await engine.transaction(async (tx) => {
    const inserted = [
      await insertWithId(tx, "notifications", notice),
      await insertWithId(tx, "notifications", notice),
    ];
    // Two rows are inserted but not yet committed, so nothing may have arrived, neither from them
    // nor from the row rolled back above.
    expect(heard).toEqual([]);
    return inserted;
  });

  // A notification can arrive a little after the commit, hence the polling. Comparing whole lists
  // also checks the order.
  await expect.poll(() => heard).toEqual(ids);
});

/** A typed column's default, as the engine prints it. */
function defaultText(value: unknown) {
  if (value === undefined) return undefined;
  // Postgres writes an array in braces: `["a", "b"]` becomes `{a,b}` and an empty list `{}`.
  if (Array.isArray(value)) return `{${value}}`;
  return is(value, SQL) ? new PgDialect().sqlToQuery(value).sql : String(value);
}
