import { and, between, isNotNull, isNull, or, sql } from "drizzle-orm";
import { isTerminalInferenceStatus, TERMINAL_INFERENCE_STATUSES } from "../../shared/inference";
import { type Database, getDb } from "../db/database";
import { inferenceJobs as jobs } from "../db/schema";
import { reportDiagnosticError } from "../frame/diagnostics";
import { getInferenceJob } from "../inference/jobs/job-store";
import type { GeneratedAudioKind } from "./kind";
import { settlePreparation } from "./preparation";
import { backfillAudio } from "./variation-audio";
import { hasStatus, isCompletedAudioJob, isPreparationJob, ownerColumn } from "./variation-jobs";

const LOWEST_UUID = "0".repeat(32);
const HIGHEST_UUID = "f".repeat(32);

/** Jobs whose reconciliation keeps failing. They are tried at every sweep but reported once. */
const reportedJobIds = new Set<string>();

/**
 * The database in which a kind was found to have no unmeasured audio. Looking for it reads every
 * variation, and none can be added: a job is completed and measured in one transaction.
 */
const whollyMeasuredIn = new WeakMap<GeneratedAudioKind, Database>();

/** Lets a job that has ended take effect on its variation. False when there was nothing to do. */
export async function reconcileJob(kind: GeneratedAudioKind, jobId: string) {
  const job = await getInferenceJob(jobId);
  if (job?.projectKind !== kind.id) return false;
  if (job.kind === "qwen") {
    return isTerminalInferenceStatus(job.status) && settlePreparation(kind, job);
  }
  return job.status === "completed" && backfillAudio(kind, job);
}

/** Runs before every claim. Each job stands by itself: one that fails holds up no other. */
export async function reconcileAllWorkflows(kind: GeneratedAudioKind) {
  const db = getDb();
  const unmeasured = whollyMeasuredIn.get(kind) === db ? undefined : hasUnmeasuredAudio(kind);
  const due = await db
    .select({ id: jobs.id })
    .from(jobs)
    .where(or(isAwaitedPreparation(kind), unmeasured))
    .orderBy(jobs.createdAt, jobs.id);
  if (due.length === 0) whollyMeasuredIn.set(kind, db);

  let changed = false;
  for (const { id } of due) {
    try {
      if (await reconcileJob(kind, id)) changed = true;
      reportedJobIds.delete(id);
    } catch (error) {
      if (!reportedJobIds.has(id)) {
        reportDiagnosticError(`Reconciling ${kind.texts.noun} job ${id}`, error);
      }
      reportedJobIds.add(id);
    }
  }
  return changed;
}

// These start from the few jobs that wait and the few variations without audio. Both are collected
// into lists first: given joins, the planner starts from all finished jobs instead.

function isAwaitedPreparation(kind: GeneratedAudioKind) {
  // "Is not null" would be taken to fit nearly every job; a range leads to the index.
  const isWaiting = between(jobs.blockedByJobId, LOWEST_UUID, HIGHEST_UUID);
  return and(
    sql`${jobs.id} = any(array(select ${jobs.blockedByJobId} from ${jobs} where ${isWaiting}))`,
    isNotNull(ownerColumn(kind)),
    isPreparationJob,
    hasStatus(TERMINAL_INFERENCE_STATUSES),
  );
}

function hasUnmeasuredAudio(kind: GeneratedAudioKind) {
  const { variations } = kind;
  const unmeasured = getDb()
    .select({ id: variations.id })
    .from(variations)
    .where(isNull(variations.sourceFrameCount));
  return and(sql`${ownerColumn(kind)} = any(array${unmeasured})`, isCompletedAudioJob);
}
