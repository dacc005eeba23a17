import { randomUUID } from "node:crypto";
import { and, eq, ne } from "drizzle-orm";
import type { NewNotification } from "../../shared/notifications";
import { type Database, getDb } from "../db/database";
import { inferenceJobs as jobs } from "../db/schema";
import type { InferenceJobOf } from "../inference/jobs/inference-job";
import { ownerReference } from "../inference/jobs/job-owners";
import { isAudioJob, NOW } from "../inference/jobs/job-rows";
import { CANCELLED, insertInferenceJobWithExecutor } from "../inference/jobs/job-store";
import { createNotification } from "../services/notifications";
import type { GeneratedAudioKind, VariationRow } from "./kind";
import { type PreparedReply, parsePreparedReply, unlessRefused } from "./prepared-reply";
import { ownerColumn } from "./variation-jobs";

/** How often the language model is asked before the user's own words are taken. */
const PREPARATION_MAX_ATTEMPTS = 3;

const PARTIALLY_APPLIED: NewNotification = {
  level: "warning",
  title: "Prompt enhancement partially applied",
  message: "Tolmira kept what was usable from Qwen's reply and continued with the original prompt.",
};

const FAILED: NewNotification = {
  level: "error",
  title: "Prompt enhancement failed",
  message: "Tolmira continued with the original prompt.",
};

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

    const change = await decide({ kind, tx, preparation, variation: held.variation }, held.status);
    await tx
      .update(jobs)
      .set({ blockedByJobId: null, ...change })
      .where(eq(jobs.id, held.id));
    return true;
  });
}

interface Settlement {
  kind: GeneratedAudioKind;
  tx: Database;
  preparation: InferenceJobOf<"qwen">;
  variation: VariationRow;
}

/** Writes what the outcome means for variation and project, and answers the held job's change. */
async function decide(settlement: Settlement, heldStatus: string) {
  const { kind, preparation, variation } = settlement;
  if (preparation.status === "cancelled") return { ...CANCELLED, finishedAt: NOW, updatedAt: NOW };
  // The user has stopped the variation meanwhile: nothing more is done for it, and nothing is said.
  if (heldStatus !== "queued") return {};

  const answered = preparation.status === "completed";
  const text = preparation.result?.text;
  const reply = answered && typeof text === "string" ? parsePreparedReply(kind, text) : null;
  const prompt = unlessRefused(() =>
    kind.compilePrompt(reply?.prompt ?? "", kind.recipeFromRow(variation)),
  );

  if (reply && prompt) {
    await applyPrompt(settlement, prompt);
    await nameProject(settlement, reply);
    return { prompt, title: reply.title ?? undefined, updatedAt: NOW };
  }
  if (answered && preparation.attempt + 1 < PREPARATION_MAX_ATTEMPTS) {
    return { blockedByJobId: await askAgain(settlement), updatedAt: NOW };
  }
  const salvaged = reply !== null && (await nameProject(settlement, reply));
  await createNotification(salvaged ? PARTIALLY_APPLIED : FAILED, { db: settlement.tx });
  return { updatedAt: NOW };
}

async function applyPrompt({ kind, tx, variation }: Settlement, compiledPrompt: string) {
  await tx
    .update(kind.variations)
    .set({ compiledPrompt, updatedAt: NOW })
    .where(eq(kind.variations.id, variation.id));
}

/**
 * Only a project's first variation names and tags it, and a title that the user typed stays.
 * Answers whether the reply had anything to offer for that.
 */
async function nameProject({ kind, tx, variation }: Settlement, { title, tags }: PreparedReply) {
  if (variation.ordinal !== 1) return false;
  const { projects } = kind;
  if (title !== null) {
    await tx
      .update(projects)
      .set({ title, titleSource: "qwen", updatedAt: NOW })
      .where(and(eq(projects.id, variation.projectId), ne(projects.titleSource, "manual")));
  }
  await kind.tags?.link(tx, variation.projectId, tags);
  return title !== null || tags.length > 0;
}

async function askAgain({ kind, tx, preparation, variation }: Settlement) {
  const { id } = await insertInferenceJobWithExecutor(tx, {
    id: randomUUID(),
    kind: "qwen",
    modelId: preparation.modelId,
    request: preparation.request,
    retryOf: preparation.id,
    attempt: preparation.attempt + 1,
    ...ownerReference(kind.id, variation.id),
  });
  return id;
}
