import { and, desc, eq, gte, inArray, isNull, or, type SQL, sql } from "drizzle-orm";
import type { PgUpdateSetSource } from "drizzle-orm/pg-core";
import { GENERATED_AUDIO_LABELS } from "../../../shared/generated-audio";
import { isOneOf } from "../../../shared/guards";
import { type InferenceJobStatus, TERMINAL_RETRY_STATUSES } from "../../../shared/inference";
import { NOW } from "../../db/clock";
import { type Database, getDb } from "../../db/database";
import { inferenceJobs as jobs, mcpRequests } from "../../db/schema";
import type { McpRequestIdentity } from "../../services/mcp-request-deduplication";
import {
  JobNotFoundError,
  RetryUnderWayError,
  VariationNotRetryableError,
} from "../inference-errors";
import type { InferenceJob, JobResult, NewInferenceJob } from "./inference-job";
import { JOB_OWNERS, type JobOwner, ownerDescriptor } from "./job-owners";
import { assertProjectIsIdle, attachProjects, lockProject } from "./job-projects";
import {
  isActiveJob,
  isAudioJob,
  LATEST_ATTEMPT_FIRST,
  mapOnlyRow,
  mapRow,
  newRow,
} from "./job-rows";

// Every change of status names the statuses that it may leave. A write that finds another one
// answers null: the caller has lost a race, and settles it by reading the job again.

/** What is absent stays as it is; null clears. */
export interface InferenceJobPatch {
  status?: InferenceJobStatus;
  progress?: number;
  result?: JobResult | null;
  outputPath?: string | null;
  generatedText?: string | null;
  errorCode?: string | null;
  errorMessage?: string | null;
  providerRequestId?: string | null;
  providerSubmittedAt?: string | null;
  finished?: boolean;
  onlyIfStatuses?: readonly InferenceJobStatus[];
}

export const NO_ERROR = { errorCode: null, errorMessage: null } as const;
export const CANCELLED = {
  status: "cancelled",
  errorCode: "cancelled",
  errorMessage: "Cancelled",
} as const;

/** Handed to a backend, and not asked to stop. */
export const IN_FLIGHT = ["dispatching", "running"] as const;
export const IN_FLIGHT_OR_CANCELLING = [...IN_FLIGHT, "cancelling"] as const;

/** The patch that completes a job, provided it still has one of the given statuses. */
export function completedWith(
  result: JobResult,
  onlyIfStatuses: readonly InferenceJobStatus[],
): InferenceJobPatch {
  return { ...NO_ERROR, status: "completed", progress: 1, result, finished: true, onlyIfStatuses };
}

/** For callers whose project, variation and jobs must appear together or not at all. */
export async function insertInferenceJobWithExecutor(tx: Database, input: NewInferenceJob) {
  const job = mapOnlyRow(await tx.insert(jobs).values(newRow(input)).returning());
  if (!job) throw new Error("Inserting an inference job returned no row");
  if (input.mcpRequest) await recordMcpRequest(tx, input.mcpRequest, job.id);
  return job;
}

export function insertInferenceJob(input: NewInferenceJob): Promise<InferenceJob> {
  return getDb().transaction(async (tx) => {
    const owner = ownerDescriptor(input);
    if (!owner) {
      await assertNoBilledRetryIsUnderWay(tx, input);
      return insertInferenceJobWithExecutor(tx, input);
    }

    const projectId = await lockProject(tx, owner);
    if (!projectId) {
      const label = GENERATED_AUDIO_LABELS[owner.kind];
      throw new VariationNotRetryableError(`${label} variation no longer exists`);
    }
    if (input.retryOf) await assertProjectIsIdle(tx, owner, projectId);
    if (!input.retryOf || input.kind === "qwen") return insertInferenceJobWithExecutor(tx, input);

    const retriedAttempt = await requireLatestRetryableGeneration(tx, owner, input.retryOf);
    return insertInferenceJobWithExecutor(tx, { ...input, attempt: retriedAttempt + 1 });
  });
}

export async function getInferenceJob(id: string): Promise<InferenceJob | null> {
  const [job] = await readJobs(eq(jobs.id, id));
  return job ?? null;
}

export async function requireInferenceJob(id: string): Promise<InferenceJob> {
  const job = await getInferenceJob(id);
  if (!job) throw new JobNotFoundError();
  return job;
}

/** Newest first. */
export function listInferenceJobs(): Promise<InferenceJob[]> {
  return readJobs(undefined, desc(jobs.createdAt), desc(jobs.id));
}

export interface AudioJobSelection {
  limit?: number;
  finishedSince?: Date;
  variationIds?: string[];
}

/** Newest first, and only those that meet every condition given. */
export async function selectAudioJobs({ limit, finishedSince, variationIds }: AudioJobSelection) {
  const db = getDb();
  const ownerColumns = Object.values(JOB_OWNERS).map(({ variationField }) => jobs[variationField]);
  const query = db
    .select()
    .from(jobs)
    .where(
      and(
        isAudioJob,
        finishedSince && gte(jobs.finishedAt, finishedSince),
        variationIds && or(...ownerColumns.map((column) => inArray(column, variationIds))),
      ),
    )
    .orderBy(desc(jobs.createdAt), desc(jobs.id));
  const rows = await (limit === undefined ? query : query.limit(limit));
  return attachProjects(db, rows.map(mapRow));
}

export async function readJobs(condition: SQL | undefined, ...order: SQL[]) {
  const db = getDb();
  const rows = await db
    .select()
    .from(jobs)
    .where(condition)
    .orderBy(...order);
  return attachProjects(db, rows.map(mapRow));
}

export function hasAnyNonterminalInferenceJob(): Promise<boolean> {
  return hasJob(isActiveJob);
}

export function hasJobWithOutputPath(outputPath: string): Promise<boolean> {
  return hasJob(eq(jobs.outputPath, outputPath));
}

/** One queue for all kinds and backends, in the order of the last write. */
export async function claimNextInferenceJob(): Promise<InferenceJob | null> {
  const isQueued = eq(jobs.status, "queued");
  const next = getDb()
    .select({ id: jobs.id })
    .from(jobs)
    .where(and(isQueued, isNull(jobs.blockedByJobId)))
    .orderBy(jobs.updatedAt, jobs.createdAt, jobs.id)
    .limit(1);
  const [job] = await changeJobs(and(eq(jobs.id, next), isQueued), {
    ...STARTED,
    status: "dispatching",
  });
  return job ?? null;
}

/** Sets a job running again whose audio is published but could not be finalized. */
export function claimArtifactFinalizationRepair(id: string, mcpRequest?: McpRequestIdentity) {
  return getDb().transaction(async (tx) => {
    const [row] = await tx.select().from(jobs).where(eq(jobs.id, id));
    const owner = row && ownerDescriptor(row);
    if (owner) {
      const projectId = await lockProject(tx, owner);
      if (!projectId) return false;
      await assertProjectIsIdle(tx, owner, projectId);
      await requireLatestRetryableGeneration(tx, owner, row.id);
    }
    if (!row || !awaitsArtifactRepair(row)) return false;
    await changeJobs(eq(jobs.id, id), { ...STARTED, ...NO_ERROR, status: "running" }, tx);
    if (mcpRequest) await recordMcpRequest(tx, mcpRequest, id);
    return true;
  });
}

export function awaitsArtifactRepair(
  job: Pick<InferenceJob, "kind" | "status" | "errorCode" | "outputPath">,
) {
  return (
    job.kind !== "qwen" &&
    job.status === "interrupted" &&
    job.errorCode === "artifact_finalization_failed" &&
    job.outputPath !== null
  );
}

export async function updateInferenceJob(
  id: string,
  { finished, onlyIfStatuses = [], providerSubmittedAt, ...columns }: InferenceJobPatch,
): Promise<InferenceJob | null> {
  const guard = onlyIfStatuses.length > 0 ? inArray(jobs.status, [...onlyIfStatuses]) : undefined;
  const [job] = await changeJobs(and(eq(jobs.id, id), guard), {
    ...columns,
    providerSubmittedAt:
      typeof providerSubmittedAt === "string" ? new Date(providerSubmittedAt) : providerSubmittedAt,
    finishedAt: finished ? NOW : undefined,
  });
  return job ?? null;
}

export function cancelQueuedInferenceJob(id: string) {
  return updateInferenceJob(id, { ...CANCELLED, finished: true, onlyIfStatuses: ["queued"] });
}

export function markInferenceJobCancelling(id: string) {
  return updateInferenceJob(id, {
    ...NO_ERROR,
    status: "cancelling",
    onlyIfStatuses: IN_FLIGHT_OR_CANCELLING,
  });
}

export async function deleteCompletedStableAudioJob(id: string) {
  const completedAudio = and(eq(jobs.id, id), isAudioJob, eq(jobs.status, "completed"));
  return mapOnlyRow(await getDb().delete(jobs).where(completedAudio).returning());
}

/** One statement. It moves the jobs to the back of the queue, unless `columns` says otherwise. */
export async function changeJobs(
  condition: SQL | undefined,
  columns: PgUpdateSetSource<typeof jobs>,
  db = getDb(),
) {
  const rows = await db
    .update(jobs)
    .set({ updatedAt: NOW, ...columns })
    .where(condition)
    .returning();
  return rows.map(mapRow);
}

const STARTED = {
  progress: sql`greatest(${jobs.progress}, 0.01)`,
  startedAt: NOW,
  finishedAt: null,
};

async function hasJob(condition: SQL | undefined) {
  const rows = await getDb().select({ id: jobs.id }).from(jobs).where(condition).limit(1);
  return rows.length > 0;
}

/** A double click must not pay twice. For a job of a project, the project's own rules see to that. */
async function assertNoBilledRetryIsUnderWay(tx: Database, input: NewInferenceJob) {
  if (!input.retryOf || !input.providerModelId) return;
  const underWay = await tx.$count(jobs, and(eq(jobs.retryOf, input.retryOf), isActiveJob));
  if (underWay > 0) throw new RetryUnderWayError();
}

/** Answers the attempt of the job, which must be its variation's newest and must have failed. */
async function requireLatestRetryableGeneration(tx: Database, owner: JobOwner, jobId: string) {
  const [latest] = await tx
    .select({ id: jobs.id, status: jobs.status, attempt: jobs.attempt })
    .from(jobs)
    .where(and(eq(jobs[JOB_OWNERS[owner.kind].variationField], owner.variationId), isAudioJob))
    .orderBy(...LATEST_ATTEMPT_FIRST)
    .limit(1)
    .for("update");
  if (latest?.id !== jobId || !isOneOf(latest.status, TERMINAL_RETRY_STATUSES)) {
    throw new VariationNotRetryableError();
  }
  return latest.attempt;
}

async function recordMcpRequest(tx: Database, request: McpRequestIdentity, jobId: string) {
  await tx
    .insert(mcpRequests)
    .values({ requestId: request.requestId, requestDigest: request.digest, jobId });
}
