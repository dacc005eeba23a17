import { and, asc, eq, inArray, isNotNull, isNull, ne, not, notExists, or, sql } from "drizzle-orm";
import { alias } from "drizzle-orm/pg-core";
import { NOW } from "../../db/clock";
import { getDb } from "../../db/database";
import { inferenceJobs as jobs } from "../../db/schema";
import type { InferenceJob } from "./inference-job";
import { JOB_OWNERS } from "./job-owners";
import { isActiveJob, isAudioJob } from "./job-rows";
import { CANCELLED, changeJobs, IN_FLIGHT, NO_ERROR, readJobs } from "./job-store";

/** At start-up: ends what the last run left in flight. Queued jobs survive a crash. */
export async function recoverInterruptedJobs(): Promise<InferenceJob[]> {
  return [
    ...(await changeJobs(eq(jobs.status, "cancelling"), { ...CANCELLED, finishedAt: NOW })),
    ...(await settleCloudJobsInFlight()),
    ...(await changeJobs(and(isInFlight, eq(jobs.executionBackend, "local")), {
      status: "interrupted",
      errorCode: "app_restarted",
      errorMessage: "Application exited during inference",
      finishedAt: NOW,
    })),
  ];
}

/** At quit: ends everything unfinished, except what a provider has accepted and will bill. */
export async function cancelJobsForShutdown(): Promise<InferenceJob[]> {
  return [
    ...(await settleCloudJobsInFlight()),
    ...(await changeJobs(and(isActiveJob, not(isAcceptedByStability)), {
      status: "cancelled",
      errorCode: "app_quit",
      errorMessage: "Application quit",
      finishedAt: NOW,
    })),
  ];
}

/**
 * Jobs whose audio may be whole on disk although they never completed. An attempt that has been
 * retried is not among them: finalizing it would overwrite the newer take and its trim.
 */
export function listRecoverableStableAudioJobs(): Promise<InferenceJob[]> {
  const isUnfinished = or(
    eq(jobs.status, "interrupted"),
    and(eq(jobs.status, "queued"), isAcceptedByStability),
  );
  return readJobs(
    and(isAudioJob, isNotNull(jobs.outputPath), isUnfinished, ...isLatestAttempt()),
    asc(jobs.updatedAt),
    asc(jobs.id),
  );
}

const isInFlight = inArray(jobs.status, [...IN_FLIGHT]);

const isAcceptedByStability = sql`(${eq(jobs.executionBackend, "stability")} and ${isNotNull(jobs.providerRequestId)})`;

async function settleCloudJobsInFlight() {
  const resumable = await changeJobs(and(isInFlight, isAcceptedByStability), {
    ...NO_ERROR,
    status: "queued",
    finishedAt: null,
    updatedAt: jobs.createdAt,
  });
  // Never submitted again by itself: the provider may have taken it, and would bill it twice.
  const ambiguous = await changeJobs(
    and(isInFlight, ne(jobs.executionBackend, "local"), isNull(jobs.providerRequestId)),
    {
      status: "interrupted",
      errorCode: sql`${jobs.executionBackend} || '_submission_ambiguous'`,
      errorMessage: "Cloud submission outcome is unknown",
      finishedAt: NOW,
    },
  );
  return [...resumable, ...ambiguous];
}

function isLatestAttempt() {
  const newer = alias(jobs, "newer");
  const isNewerGeneration = sql`${newer.kind} <> 'qwen' and
    (${newer.attempt}, ${newer.createdAt}, ${newer.id}) > (${jobs.attempt}, ${jobs.createdAt}, ${jobs.id})`;
  return Object.values(JOB_OWNERS).map(({ variationField }) =>
    notExists(
      getDb()
        .select({ id: newer.id })
        .from(newer)
        .where(and(eq(newer[variationField], jobs[variationField]), isNewerGeneration)),
    ),
  );
}
