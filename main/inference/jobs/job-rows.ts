/*
 * Translates between rows of the jobs table and the records that the rest of the code works with.
 * The table is flat and serves all three kinds of work, so writing spreads a request over columns
 * and reading rebuilds it according to the kind. Owner columns become a kind and a variation id,
 * and timestamps become ISO strings. Project details are left blank for attachProjects to fill in.
 */
import { desc, inArray } from "drizzle-orm";
import { ACTIVE_STATUSES, AUDIO_JOB_KINDS } from "../../../shared/inference";
import { inferenceJobs } from "../../db/schema";
import type { InferenceJob, JobWork, NewInferenceJob } from "./inference-job";
import { ownerDescriptor } from "./job-owners";

type JobRow = typeof inferenceJobs.$inferSelect;
type NewJobRow = typeof inferenceJobs.$inferInsert;

/**
 * The spread copies the shared constant into a fresh array. This is a bare condition, so a query
 * that uses it must have the jobs table in scope.
 */
export const isActiveJob = inArray(inferenceJobs.status, [...ACTIVE_STATUSES]);
export const isAudioJob = inArray(inferenceJobs.kind, [...AUDIO_JOB_KINDS]);

/** The order in which a variation's jobs count. */
export const LATEST_ATTEMPT_FIRST = [
  desc(inferenceJobs.attempt),
  desc(inferenceJobs.createdAt),
  desc(inferenceJobs.id),
];

export function mapRow(row: JobRow): InferenceJob {
  const owner = ownerDescriptor(row);
  return {
    id: row.id,
    submissionSource: row.submissionSource,
    retryOf: row.retryOf,
    projectKind: owner?.kind ?? null,
    projectId: null,
    projectTitle: null,
    variationId: owner?.variationId ?? null,
    blockedByJobId: row.blockedByJobId,
    modelId: row.modelId,
    executionBackend: row.executionBackend,
    providerModelId: row.providerModelId,
    providerRequestId: row.providerRequestId,
    providerSubmittedAt: row.providerSubmittedAt?.toISOString() ?? null,
    providerKeyFingerprint: row.providerKeyFingerprint,
    generatedText: row.generatedText,
    tags: [],
    status: row.status,
    progress: row.progress,
    tempOutputPath: row.tempOutputPath,
    outputPath: row.outputPath,
    result: row.result,
    errorCode: row.errorCode,
    errorMessage: row.errorMessage,
    attempt: row.attempt,
    createdAt: row.createdAt.toISOString(),
    startedAt: row.startedAt?.toISOString() ?? null,
    finishedAt: row.finishedAt?.toISOString() ?? null,
    updatedAt: row.updatedAt.toISOString(),
    ...workOf(row),
  };
}

/** The record of a statement that changes at most one row. */
export function mapOnlyRow([row]: JobRow[]): InferenceJob | null {
  // An empty result, as when the statement's condition matched no row, gives null instead of an
  // error.
  return row ? mapRow(row) : null;
}

export function newRow(job: NewInferenceJob): NewJobRow {
  // The request is taken out because its members become columns of their own, and the MCP identity
  // because it isn't stored in this row. What remains, the owner's variation field included,
  // already carries column names.
  const { request: _request, mcpRequest: _mcp, providerSubmittedAt, ...columns } = job;
  // The status comes last, so a new row starts as queued whatever was spread before it. Members
  // left undefined fall back to the column's default.
  return {
    ...columns,
    ...requestColumns(job),
    providerSubmittedAt: providerSubmittedAt ? new Date(providerSubmittedAt) : null,
    status: "queued",
  };
}

function requestColumns(work: JobWork) {
  // Stable Audio and Lyria requests use the column names as they are. Only Qwen differs: its
  // `system` is stored as `systemPrompt`, and workOf turns it back. Rename a member on one side
  // only and it is lost on the way.
  if (work.kind !== "qwen") return work.request;
  const { system, ...request } = work.request;
  return { ...request, systemPrompt: system };
}

/** The order of the members is the order in which the API shows them. */
function workOf(row: JobRow): JobWork {
  // There is no default branch, so under strict checks a kind added to the column fails to compile
  // until it is handled here.
  switch (row.kind) {
    case "stable-audio":
      return {
        kind: row.kind,
        request: {
          prompt: row.prompt,
          originalPrompt: row.originalPrompt,
          title: row.title,
          seconds: required(row, "seconds"),
          tempoBpm: row.tempoBpm,
          musicalKey: row.musicalKey,
          steps: required(row, "steps"),
          seed: required(row, "seed"),
          cfg: required(row, "cfg"),
          negativePrompt: row.negativePrompt,
          weightsPath: row.weightsPath,
          audioInputId: row.audioInputId,
          audioInputStrength: row.audioInputStrength,
          sigmaMax: required(row, "sigmaMax"),
        },
      };
    case "lyria":
      return {
        kind: row.kind,
        request: {
          prompt: row.prompt,
          originalPrompt: row.originalPrompt,
          title: row.title,
          tempoBpm: row.tempoBpm,
          musicalKey: row.musicalKey,
          targetDurationSeconds: row.targetDurationSeconds,
          vocalArrangement: row.vocalArrangement,
          lyricsMode: required(row, "lyricsMode"),
          lyricsText: required(row, "lyricsText"),
        },
      };
    // `operation`, `currentTags` and `examples` are passed on as stored; the members wrapped in
    // `required` make the whole read fail when they are null.
    case "qwen":
      return {
        kind: row.kind,
        request: {
          prompt: row.prompt,
          operation: row.operation,
          system: row.systemPrompt,
          currentTags: row.currentTags,
          modelSize: required(row, "modelSize"),
          modelPath: required(row, "modelPath"),
          maxTokens: required(row, "maxTokens"),
          temperature: required(row, "temperature"),
          examples: row.examples,
        },
      };
  }
}

/**
 * Such columns may be null in the table because other kinds don't fill them: a Lyria request has
 * no `steps`, for instance. Only null is refused, so a seed or cfg of 0 passes. The error names
 * the database column, not the field.
 */
function required<Field extends keyof JobRow>(row: JobRow, field: Field) {
  const value = row[field];
  if (value === null) {
    throw new Error(`Inference job is missing required ${inferenceJobs[field].name}`);
  }
  return value;
}
