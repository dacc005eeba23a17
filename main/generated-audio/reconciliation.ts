import { and, eq, inArray, isNotNull, isNull, sql } from "drizzle-orm";
import { alias, unionAll } from "drizzle-orm/pg-core";
import { isTerminalInferenceStatus, TERMINAL_INFERENCE_STATUSES } from "../../shared/inference";
import { getDb } from "../database";
import { inferenceJobs as jobs } from "../db/schema";
import { reportDiagnosticError } from "../frame/diagnostics";
import { getInferenceJob } from "../inference/job-store";
import type { GeneratedAudioKind } from "./kind";
import { settlePreparation } from "./preparation";
import { backfillAudio } from "./variation-audio";
import { isCompletedAudioJob, isPreparationJob, ownerColumn } from "./variation-jobs";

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

/** Starts from the few jobs that wait and the few variations without audio, never from all jobs. */
function selectDueJobs(kind: GeneratedAudioKind) {
  const { variations } = kind;
  const due = { id: jobs.id, createdAt: jobs.createdAt };
  const held = alias(jobs, "held");
  const endedPreparations = getDb()
    .select(due)
    .from(held)
    .innerJoin(jobs, eq(jobs.id, held.blockedByJobId))
    .where(
      and(
        isNotNull(held.blockedByJobId),
        isNotNull(ownerColumn(kind)),
        isPreparationJob,
        inArray(jobs.status, TERMINAL_INFERENCE_STATUSES),
      ),
    );
  const unmeasuredAudio = getDb()
    .select(due)
    .from(variations)
    .innerJoin(jobs, eq(ownerColumn(kind), variations.id))
    .where(and(isNull(variations.sourceFrameCount), isCompletedAudioJob));
  return unionAll(endedPreparations, unmeasuredAudio).orderBy(sql`created_at, id`);
}
