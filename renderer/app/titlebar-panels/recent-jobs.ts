import { isTerminalInferenceStatus, type PublicInferenceJob } from "../../../shared/inference";
import { apiDelete, apiFetch, apiGet, apiPost } from "../../api/api-client";
import { generatedAudioProjectApi } from "../../api/generated-audio-api";
import { generationStatusLabel, variationProgressLabel } from "../../editor/editor-view";

const VISIBLE_JOBS = 12;

/** Preparations are no news to the user. */
export type RecentJob = Exclude<PublicInferenceJob, { kind: "qwen" }>;

export function isActiveJob(job: RecentJob) {
  return !isTerminalInferenceStatus(job.status);
}

/** The variation that a job makes, or null for a standalone job. */
export function jobOwner({ projectKind: kind, projectId, variationId }: RecentJob) {
  return kind && projectId && variationId ? { kind, projectId, variationId } : null;
}

export function jobDisplayTitle({ projectTitle, request }: RecentJob) {
  const prompt = ("originalPrompt" in request ? request.originalPrompt : null) ?? request.prompt;
  return [projectTitle, prompt].find((text) => text?.trim()) ?? "Untitled generation";
}

/** "Running · 43% · attempt 2", in the words of the editor's list of takes. */
export function jobStatusLine(job: RecentJob) {
  const { status, attempt, executionBackend, preparation } = job;
  const work = variationProgressLabel({
    ...job,
    preparationStatus: preparation?.status ?? null,
    preparationProgress: preparation?.progress ?? null,
  });
  return [
    work?.label ?? generationStatusLabel(status),
    work?.progress != null && (preparation || executionBackend === "local") && `${work.progress}%`,
    attempt > 0 && `attempt ${attempt + 1}`,
  ]
    .filter(Boolean)
    .join(" · ");
}

export const recentJobsApi = {
  list: async (signal: AbortSignal) =>
    (await apiGet<{ jobs: RecentJob[] }>(`/api/inference?limit=${VISIBLE_JOBS}`, { signal })).jobs,
  /** Asking starts or recovers the local service, and so may take long. */
  wakeService: (signal: AbortSignal) => apiGet("/api/inference/status", { signal }),
  restartService: () => apiPost("/api/inference/status/retry"),
  retry: (job: RecentJob) => apiPost(`${jobPath(job)}/retry`),
  delete: (job: RecentJob) => apiDelete(jobPath(job)),

  stop(job: RecentJob): Promise<unknown> {
    const owner = jobOwner(job);
    if (!owner) return apiPost(`${jobPath(job)}/cancel`);
    return generatedAudioProjectApi(owner.kind).cancelVariation(owner.projectId, owner.variationId);
  },

  async audio(job: RecentJob, signal: AbortSignal) {
    const response = await apiFetch(`${jobPath(job)}/audio`, { signal });
    if (!response.ok) throw new Error(`Failed to fetch audio (${response.status})`);
    return response.blob();
  },
};

function jobPath({ id }: RecentJob) {
  return `/api/inference/${encodeURIComponent(id)}`;
}
