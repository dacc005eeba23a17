import { sql } from "drizzle-orm";
import { afterEach, describe, expect, it } from "vitest";
import {
  closeDatabase,
  type Database,
  getDb,
  getPglite,
  hasDatabaseHandle,
  initDatabase,
  isUniqueViolation,
} from "./database";
import { MigrationDriftError } from "./migrations";
import { sampleTags } from "./schema";
import { openTestEngine, useTestDatabase } from "./testing/test-database";

const NOT_INITIALIZED = "Database not initialized. Call initDatabase() first.";

const addTag = (db: Database, name: string) =>
  db.insert(sampleTags).values({ name, normalizedName: name });
const tagNames = async () => (await getDb().select().from(sampleTags)).map(({ name }) => name);

describe("opening and closing", () => {
  afterEach(closeDatabase);

  async function driftedEngine() {
    const engine = await openTestEngine();
    await engine.exec("UPDATE _migrations SET checksum = 'other' WHERE id = '020_playlists'");
    return engine;
  }

  it("publishes the handles only once the migrations are through", async () => {
    const engine = await openTestEngine();
    const migrating = gate();
    const blocker = engine.transaction(() => migrating.promise);
    const opening = initDatabase({ openEngine: async () => engine });

    await new Promise(setImmediate);
    expect(getDb).toThrow(NOT_INITIALIZED);
    expect(getPglite).toThrow(NOT_INITIALIZED);

    migrating.resolve();
    await blocker;
    expect(await opening).toBe(getDb());
    expect(getPglite()).toBe(engine);
  });

  it("closes the engine and publishes nothing when an applied migration has changed", async () => {
    const engine = await driftedEngine();
    await expect(initDatabase({ openEngine: async () => engine })).rejects.toThrow(
      MigrationDriftError,
    );
    expect([engine.closed, hasDatabaseHandle()]).toEqual([true, false]);
  });

  it("tells of both failures when that close fails too", async () => {
    const engine = await driftedEngine();
    engine.close = () => Promise.reject(new Error("stuck"));
    await expect(initDatabase({ openEngine: async () => engine })).rejects.toMatchObject({
      message: "Database migration and cleanup both failed",
      errors: [{ name: "MigrationDriftError" }, { message: "stuck" }],
    });
  });

  it("has no handle left after a failed close", async () => {
    await initDatabase({ openEngine: openTestEngine });
    getPglite().close = () => Promise.reject(new Error("stuck"));

    await expect(closeDatabase()).rejects.toThrow("stuck");
    expect(hasDatabaseHandle()).toBe(false);
    await expect(closeDatabase()).resolves.toBeUndefined();
  });
});

describe("an open database", () => {
  useTestDatabase();

  it("refuses the outer handle inside a transaction at once, and rolls back", async () => {
    const misuses = [
      () => getDb().execute(sql`SELECT 1`),
      () => getDb().transaction(async () => {}),
      () => getPglite().exec("SELECT 1"),
    ];
    for (const misuse of misuses) {
      const failure = await getDb()
        .transaction(async (tx) => {
          await addTag(tx, "drums");
          await misuse();
        })
        .catch((error) => error);
      expect(String(failure.cause ?? failure)).toContain("inside a transaction");
    }
    expect(await tagNames()).toEqual([]);
  });

  it("lets other callers, and work that a transaction left behind, wait their turn", async () => {
    const [inside, finish, ended] = [gate(), gate(), gate()];
    let leftBehind: Promise<string[]> | undefined;
    const transaction = getDb().transaction(async (tx) => {
      await addTag(tx, "drums");
      leftBehind = ended.promise.then(tagNames);
      inside.resolve();
      await finish.promise;
      await tx.transaction((nested) => addTag(nested, "bass"));
    });

    await inside.promise;
    const bystander = tagNames();
    await new Promise(setImmediate);
    finish.resolve();
    await transaction;
    ended.resolve();

    expect(await bystander).toEqual(["drums", "bass"]);
    expect(await leftBehind).toEqual(["drums", "bass"]);
  });

  it("tells a duplicate from other refusals, through either handle", async () => {
    await addTag(getDb(), "drums");
    const writes = [
      addTag(getDb(), "drums"),
      getPglite().exec("INSERT INTO sample_tags (name, normalized_name) VALUES ('Drums', 'drums')"),
      addTag(getDb(), ""),
    ];
    expect(await Promise.all(writes.map((write) => write.catch(isUniqueViolation)))).toEqual([
      true,
      true,
      false,
    ]);
  });
});

function gate() {
  let resolve = () => {};
  const promise = new Promise<void>((open) => {
    resolve = open;
  });
  return { promise, resolve };
}
