import { getDb } from "../../db/database";
import { inferenceJobs } from "../../db/schema";
import { storedJob } from "../../inference/testing/stored-jobs";

/** A finished job, unless the test says otherwise. Answers a way to read its row again. */
export async function insertJobRow(columns: Parameters<typeof storedJob>[0]) {
  const { id } = await storedJob({
    status: "completed",
    outputPath: null,
    tempOutputPath: null,
    ...columns,
  });
  return async () => (await getDb().select().from(inferenceJobs)).find((row) => row.id === id);
}
