import { sql } from "drizzle-orm";
import type { InferenceJobList } from "../../../shared/inference";
import { type Database, getDb } from "../../db/database";
import { listInferenceJobs } from "./job-store";
import { toPublicInferenceJob } from "./public-job";

const lastAnswers = new WeakMap<Database, { revision: string | undefined; json: Buffer }>();

/** Every job as the API lists it. Pages poll this, so it is built anew only after a write. */
export async function publicJobListJson(): Promise<Buffer> {
  const db = getDb();
  // Read first: a write that lands while the list is built then counts as a later one.
  const revision = await databaseRevision(db);
  const last = lastAnswers.get(db);
  if (last && last.revision === revision) return last.json;

  const list: InferenceJobList = { jobs: (await listInferenceJobs()).map(toPublicInferenceJob) };
  const json = Buffer.from(JSON.stringify(list));
  lastAnswers.set(db, { revision, json });
  return json;
}

/** Changes with every transaction that writes, so no writer of a title or a tag has to tell us. */
async function databaseRevision(db: Database) {
  const { rows } = await db.execute<{ revision: string }>(
    sql`select pg_current_snapshot()::text as revision`,
  );
  return rows[0]?.revision;
}
