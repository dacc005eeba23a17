import { randomUUID } from "node:crypto";
import { getDb } from "../../database";
import { inferenceJobs } from "../../db/schema";

/** A finished job, unless the test says otherwise. Answers a way to read its row again. */
export async function insertJobRow(values: Partial<typeof inferenceJobs.$inferInsert>) {
  const id = randomUUID();
  await getDb()
    .insert(inferenceJobs)
    .values({
      id,
      kind: "stable-audio",
      modelId: "stable-audio-3-medium",
      prompt: "A kick",
      seconds: 1,
      steps: 8,
      seed: 1,
      cfg: 1,
      weightsPath: "/weights",
      status: "completed",
      ...values,
    });
  return async () => (await getDb().select().from(inferenceJobs)).find((row) => row.id === id);
}
