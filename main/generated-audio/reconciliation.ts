import { and, between, isNotNull, isNull, or, sql } from "drizzle-orm";
import { isTerminalInferenceStatus, TERMINAL_INFERENCE_STATUSES } from "../../shared/inference";
import { getDb } from "../db/database";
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
  let changed = false;
  for (const { id } of await selectDueJobs(kind)) {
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

/**
 * Starts from the few jobs that wait and the few variations without audio. Both are collected into
 * lists first: given joins, the planner starts from all finished jobs instead.
 */
function selectDueJobs(kind: GeneratedAudioKind) {
  const { variations } = kind;
  const db = getDb();
  const awaited = db
    .select({ id: jobs.blockedByJobId })
    .from(jobs)
    // "Is not null" would be taken to fit nearly every job; a range leads to the index.
    .where(between(jobs.blockedByJobId, LOWEST_UUID, HIGHEST_UUID));
  const unmeasured = db
    .select({ id: variations.id })
    .from(variations)
    .where(isNull(variations.sourceFrameCount));
  const endedPreparation = and(
    sql`${jobs.id} = any(array${awaited})`,
    isNotNull(ownerColumn(kind)),
    isPreparationJob,
    hasStatus(TERMINAL_INFERENCE_STATUSES),
  );
  const unmeasuredAudio = and(
    sql`${ownerColumn(kind)} = any(array${unmeasured})`,
    isCompletedAudioJob,
  );
  return db
    .select({ id: jobs.id })
    .from(jobs)
    .where(or(endedPreparation, unmeasuredAudio))
    .orderBy(jobs.createdAt, jobs.id);
}
