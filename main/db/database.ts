import { join } from "node:path";
import type { PgDatabase } from "drizzle-orm/pg-core";
import { drizzle, type PgliteQueryResultHKT } from "drizzle-orm/pglite";
import { app } from "#desktop";
import { hasErrorCode } from "../frame/error-codes";
import { createDurableEngine, openDurableDatabase } from "./durable/open-durable-database";
import { closeAfterFailure, type Engine } from "./engine";
import { loadEngineCode } from "./engine-code";
import { runMigrations } from "./migrations";
import * as schema from "./schema";

/** What a store function runs its queries on: the handle, or the transaction it was called in. */
export type Database = PgDatabase<PgliteQueryResultHKT, typeof schema>;

let published: { engine: Engine; db: Database } | null = null;

/** Opens the database and migrates it. Nobody can reach it before both have succeeded. */
export async function initDatabase({ openEngine = openApplicationEngine } = {}): Promise<Database> {
  const engine = await openEngine();
  try {
    await runMigrations(engine);
  } catch (error) {
    throw await closeAfterFailure(engine, error, "Database migration and cleanup both failed");
  }
  published = { engine, db: drizzle(engine, { schema }) };
  return published.db;
}

/** The typed query layer. */
export function getDb(): Database {
  return publishedHandles().db;
}

/** The engine beneath it, for SQL text and LISTEN. */
export function getPglite(): Engine {
  return publishedHandles().engine;
}

export function hasDatabaseHandle(): boolean {
  return published !== null;
}

/** The handles are gone afterwards, also when closing fails. */
export async function closeDatabase() {
  const closing = published;
  try {
    await closing?.engine.close();
  } finally {
    if (published === closing) published = null;
  }
}

/** Whether a write failed on a duplicate key. */
export const isUniqueViolation = (error: unknown) => hasEngineCode(error, "23505");
export const isForeignKeyViolation = (error: unknown) => hasEngineCode(error, "23503");

export function databaseFolder() {
  return join(app.getPath("userData"), "pglite");
}

/** The query layer wraps the engine's error. */
function hasEngineCode(error: unknown, code: string): boolean {
  return hasErrorCode(error, code) || (error instanceof Error && hasEngineCode(error.cause, code));
}

async function openApplicationEngine(): Promise<Engine> {
  const code = await loadEngineCode();
  return openDurableDatabase(databaseFolder(), (folder, fileSystem) =>
    createDurableEngine(folder, fileSystem, code),
  );
}

function publishedHandles() {
  if (!published) throw new Error("Database not initialized. Call initDatabase() first.");
  return published;
}
