import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import type { PublicInferenceJob } from "../../../shared/inference";
import { toneTypeDefinition } from "../../../shared/kinds/tone-types";
import type { ProjectSummary } from "../../api/generated-audio-views";

/** An item of any kind, as a card on Home shows it. */
export type HomeProject = ProjectSummary & {
  /** The take that the card opens. */
  variationId: string | null;
  tagNames: string[];
  generation: HomeGeneration | null;
};

/** What the job behind a card's take knows beyond the item. */
interface HomeGeneration {
  seconds: number;
  tempoBpm: number | null;
}

export interface HomeDay {
  /** By the local calendar: YYYY-MM-DD. */
  date: string;
  label: string;
  creationCount: number;
}

export interface HomeWeekSummary {
  counts: Record<GeneratedAudioProjectKind, number>;
  audioSeconds: number;
  activeDayCount: number;
  /** Today is the last. */
  days: HomeDay[];
}

type CompletedProjectJob = PublicInferenceJob & {
  projectKind: GeneratedAudioProjectKind;
  finishedAt: string;
};

/** The items that were changed last, the newest first. */
export function newestHomeProjects(
  summaries: readonly ProjectSummary[],
  jobs: readonly PublicInferenceJob[],
  count: number,
): HomeProject[] {
  return summaries
    .map((summary) => ({ summary, time: Date.parse(summary.updatedAt) || 0 }))
    .sort((first, second) => second.time - first.time)
    .slice(0, count)
    .map(({ summary }) => {
      const variationId = summary.officialVariationId ?? summary.latestVariationId;
      const generation = latestGenerationForProject(jobs, summary, variationId);
      return { ...summary, variationId, tagNames: tagNamesOf(summary), generation };
    });
}

/** Today and the six days before it. A take counts once, however often it was retried. */
export function summarizeLastSevenDays(
  jobs: readonly PublicInferenceJob[],
  now: Date,
): HomeWeekSummary {
  const midnight = (day: number) => startOfWeekDay(now, day);
  const weekday = new Intl.DateTimeFormat(undefined, { weekday: "narrow" });
  const days = Array.from({ length: 7 }, (_, day) => ({
    date: localDate(midnight(day)),
    label: weekday.format(midnight(day)),
    creationCount: 0,
  }));
  const starts = Array.from({ length: 8 }, (_, day) => midnight(day).getTime());
  const counts = { sample: 0, "sound-fx": 0, tone: 0, song: 0 };
  const counted = new Set<string>();
  let audioSeconds = 0;

  for (const job of jobs.filter(isCompletedProjectJob)) {
    const finished = Date.parse(job.finishedAt);
    const day = days[starts.findLastIndex((start) => start <= finished)];
    const key = `${job.projectKind}:${job.variationId}`;
    if (!day || counted.has(key)) continue;
    counted.add(key);
    counts[job.projectKind]++;
    day.creationCount++;
    audioSeconds += Math.max(0, finiteField(job.request, "seconds") ?? 0);
  }
  const activeDayCount = days.filter(({ creationCount }) => creationCount > 0).length;
  return { counts, audioSeconds, activeDayCount, days };
}

/** Of the seven days that end today, 0 is the first. By the calendar: not every day has 24 hours. */
export function startOfWeekDay(now: Date, day: number) {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() - 6 + day);
}

export function formatCreationDuration(seconds: number) {
  const whole = Math.max(0, Math.round(seconds));
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  if (hours > 0) return `${hours}h ${minutes}m`;
  return minutes > 0 ? `${minutes}m ${whole % 60}s` : `${whole}s`;
}

function latestGenerationForProject(
  jobs: readonly PublicInferenceJob[],
  { id, projectKind, previewVariation }: ProjectSummary,
  fallbackVariationId: string | null,
): HomeGeneration | null {
  const variationId = previewVariation?.id ?? fallbackVariationId;
  const jobId = previewVariation?.completedGenerationJobId;
  const [job] = jobs
    .filter((job) => job.variationId === variationId && (!jobId || job.id === jobId))
    .filter(isCompletedProjectJob)
    .filter((job) => job.projectKind === projectKind && job.projectId === id)
    .sort((first, second) => Date.parse(second.finishedAt) - Date.parse(first.finishedAt));
  if (!job) return null;
  return {
    seconds: finiteField(job.result, "seconds") ?? finiteField(job.request, "seconds") ?? 0,
    tempoBpm: finiteField(job.request, "tempoBpm"),
  };
}

function isCompletedProjectJob(job: PublicInferenceJob): job is CompletedProjectJob {
  const { kind, status, projectKind, projectId, projectTitle, variationId, finishedAt } = job;
  return (
    kind !== "qwen" &&
    status === "completed" &&
    Boolean(projectKind && projectId && projectTitle?.trim() && variationId && finishedAt)
  );
}

function tagNamesOf(summary: ProjectSummary) {
  return summary.projectKind === "tone" && summary.previewVariation
    ? [toneTypeDefinition(summary.previewVariation.generationType).label]
    : summary.tags.map(({ name }) => name);
}

/** Each kind of job has fields of its own. */
function finiteField(record: object | null, field: string) {
  const value: unknown = record && Reflect.get(record, field);
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

function localDate(date: Date) {
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return parts.map((part) => String(part).padStart(2, "0")).join("-");
}
