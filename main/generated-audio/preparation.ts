import { randomUUID } from "node:crypto";
import { and, eq } from "drizzle-orm";
import { NOW } from "../db/clock";
import { getDb } from "../db/database";
import { inferenceJobs as jobs } from "../db/schema";
import type { InferenceJobOf, QwenJobRequest } from "../inference/jobs/inference-job";
import { ownerReference } from "../inference/jobs/job-owners";
import { isAudioJob } from "../inference/jobs/job-rows";
import { CANCELLED, insertInferenceJobWithExecutor } from "../inference/jobs/job-store";
import type { GeneratedAudioKind, Settlement } from "./kind";
import { ownerColumn } from "./variation-jobs";

/** How often the language model is asked before the user's own words are taken. */
export const PREPARATION_MAX_ATTEMPTS = 3;

/**
 * Decides, in one transaction, what becomes of the generation job that waits for a preparation job
 * which has ended. False when none waits, so a second call changes nothing.
 */
export function settlePreparation(kind: GeneratedAudioKind, preparation: InferenceJobOf<"qwen">) {
  return getDb().transaction(async (tx) => {
    const [held] = await tx
      .select({ id: jobs.id, status: jobs.status, variation: kind.variations })
      .from(jobs)
      .innerJoin(kind.variations, eq(kind.variations.id, ownerColumn(kind)))
      .where(and(eq(jobs.blockedByJobId, preparation.id), isAudioJob))
      .for("update");
    if (!held) return false;

    const change = await decide(kind, { tx, preparation, variation: held.variation }, held.status);
    await tx
      .update(jobs)
      .set({ blockedByJobId: null, ...change })
      .where(eq(jobs.id, held.id));
    return true;
  });
}

/** Null unless the model has answered. */
export function replyText({ status, result }: InferenceJobOf<"qwen">) {
  return status === "completed" && typeof result?.text === "string" ? result.text : null;
}

/** A model that failed is not asked again, only one whose answer was of no use. */
export function mayAskAgain({ status, attempt }: InferenceJobOf<"qwen">) {
  return status === "completed" && attempt + 1 < PREPARATION_MAX_ATTEMPTS;
}

/** Queues the next attempt of the job, and answers its id. */
export function askAgain(
  kind: GeneratedAudioKind["id"],
  settlement: Settlement,
  prompt = settlement.preparation.request.prompt,
) {
  const { id, attempt } = settlement.preparation;
  return askNext(kind, settlement, { prompt }, { retryOf: id, attempt: attempt + 1 });
}

/** Queues a further question to the same model, and answers its job's id. */
export async function askNext(
  kind: GeneratedAudioKind["id"],
  { tx, preparation, variation }: Settlement,
  question: Partial<QwenJobRequest>,
  retry?: { retryOf: string; attempt: number },
) {
  const { id } = await insertInferenceJobWithExecutor(tx, {
    id: randomUUID(),
    kind: "qwen",
    modelId: preparation.modelId,
    request: { ...preparation.request, ...question },
    ...retry,
    ...ownerReference(kind, variation.id),
  });
  return id;
}

async function decide(kind: GeneratedAudioKind, settlement: Settlement, heldStatus: string) {
  if (settlement.preparation.status === "cancelled") {
    return { ...CANCELLED, finishedAt: NOW, updatedAt: NOW };
  }
  // The user has stopped the variation meanwhile: nothing more is done for it, and nothing is said.
  if (heldStatus !== "queued") return {};
  return { ...(await kind.decidePreparation(settlement)), updatedAt: NOW };
}
