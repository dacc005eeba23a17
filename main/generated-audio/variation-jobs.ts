import { and, eq, inArray, type SQL, type SQLWrapper, sql } from "drizzle-orm";
import { isOneOf } from "../../shared/guards";
import { type InferenceJobStatus, TERMINAL_RETRY_STATUSES } from "../../shared/inference";
import { type Database, getDb } from "../db/database";
import { inferenceJobs as jobs } from "../db/schema";
import { isActiveJob, isAudioJob, LATEST_ATTEMPT_FIRST } from "../inference/jobs/job-rows";
import type { GeneratedAudioKind } from "./kind";

// Which jobs belong to a variation, and which of them counts.

/** A whole project, or one variation of it. */
export interface Scope {
  projectId: string;
  variationId?: string;
}

export const isCompletedAudioJob = and(isAudioJob, hasStatus(["completed"]));
export const isPreparationJob = eq(jobs.kind, "qwen");

/**
 * "is true" keeps the planner off the status index. Our database gathers no statistics, so it takes
 * every status for rare, and would read all finished jobs to find those of one variation.
 */
export function hasStatus(statuses: readonly InferenceJobStatus[]) {
  return sql`(${inArray(jobs.status, statuses)}) is true`;
}

/** The column by which a job names its variation. */
export function ownerColumn(kind: GeneratedAudioKind) {
  return jobs[kind.variationField];
}

export function inScope({ variations }: GeneratedAudioKind, { projectId, variationId }: Scope) {
  return and(
    eq(variations.projectId, projectId),
    variationId === undefined ? undefined : eq(variations.id, variationId),
  );
}

/** A subquery: a value of the latest of a variation's jobs that pass the filter, or null. */
export function ofLatestJob<Value>(
  kind: GeneratedAudioKind,
  value: SQLWrapper & { _: { data: Value } | { type: Value } },
  variationId: SQLWrapper,
  filter: SQL | undefined,
  order = LATEST_ATTEMPT_FIRST,
) {
  const latest = sql`
    select ${value} from ${jobs}
    where ${and(eq(ownerColumn(kind), variationId), filter)}
    order by ${sql.join(order, sql`, `)} limit 1`;
  return sql<Value | null>`(${latest})`;
}

export function selectJobs(
  kind: GeneratedAudioKind,
  scope: Scope,
  filter: SQL | undefined,
  db: Database = getDb(),
) {
  return db
    .select({
      id: jobs.id,
      status: jobs.status,
      modelId: jobs.modelId,
      outputPath: jobs.outputPath,
    })
    .from(jobs)
    .innerJoin(kind.variations, eq(kind.variations.id, ownerColumn(kind)))
    .where(and(inScope(kind, scope), filter));
}

export async function hasActiveJob(kind: GeneratedAudioKind, scope: Scope, db?: Database) {
  const active = await selectJobs(kind, scope, isActiveJob, db).limit(1);
  return active.length > 0;
}

/** The variation's latest generation job if it ended without audio and its project is at rest. */
export async function latestRetryableGenerationJob(
  kind: GeneratedAudioKind,
  projectId: string,
  variationId: string,
) {
  if (await hasActiveJob(kind, { projectId })) return null;
  const [job] = await selectJobs(kind, { projectId, variationId }, isAudioJob)
    .orderBy(...LATEST_ATTEMPT_FIRST)
    .limit(1);
  return job && isOneOf(job.status, TERMINAL_RETRY_STATUSES)
    ? { id: job.id, status: job.status }
    : null;
}

/** Generation jobs first, then preparation jobs, each oldest first. No statuses means any. */
export async function listVariationJobIds(
  kind: GeneratedAudioKind,
  projectId: string,
  variationId: string,
  statuses: readonly InferenceJobStatus[] = [],
) {
  const filter = statuses.length > 0 ? inArray(jobs.status, statuses) : undefined;
  const found = await selectJobs(kind, { projectId, variationId }, filter).orderBy(
    isPreparationJob,
    jobs.createdAt,
    jobs.id,
  );
  return found.map((job) => job.id);
}

/** The job whose files are the variation's audio and peaks. */
export async function getVariationAudioJobId(
  kind: GeneratedAudioKind,
  projectId: string,
  variationId: string,
  db?: Database,
) {
  const [job] = await selectJobs(kind, { projectId, variationId }, isCompletedAudioJob, db)
    .orderBy(...LATEST_ATTEMPT_FIRST)
    .limit(1);
  return job?.id ?? null;
}
