import { useEffect, useState } from "react";
import type { InferenceJobList } from "../../../shared/inference";
import { apiGet } from "../../api/api-client";
import { generatedAudioProjectApi } from "../../api/generated-audio-api";
import type { HeroDetails } from "./hero-details";
import {
  type HomeProject,
  type HomeWeekSummary,
  newestHomeProjects,
  startOfWeekDay,
  summarizeLastSevenDays,
} from "./home-records";

export interface Home {
  hero: (HeroDetails & { project: HomeProject }) | null;
  freshWork: HomeProject[];
  week: HomeWeekSummary;
  loadError: string | null;
}

const FRESH_WORK_COUNT = 3;

/** What Home finds when it opens. Null until then. */
export function useHome() {
  const [home, setHome] = useState<Home | null>(null);
  useEffect(() => {
    const request = new AbortController();
    void loadHome(request.signal)
      .catch(() => ({
        hero: null,
        freshWork: [],
        week: summarizeLastSevenDays([], new Date()),
        loadError: "Tolmira couldn’t load your saved work right now.",
      }))
      .then((found) => request.signal.aborted || setHome(found));
    return () => request.abort();
  }, []);
  return home;
}

/** Years of jobs are megabytes, so it asks only for the week's and for those behind its cards. */
async function loadHome(signal: AbortSignal): Promise<Home> {
  const now = new Date();
  const [jobsOfWeek, { newest, freshWork, details }] = await Promise.all([
    loadJobs({ finishedSince: startOfWeekDay(now, 0).toISOString() }, signal),
    loadItems(signal),
  ]);
  return {
    hero: newest && details ? { project: newest, ...details } : null,
    freshWork,
    week: summarizeLastSevenDays(jobsOfWeek, now),
    loadError: null,
  };
}

async function loadItems(signal: AbortSignal) {
  const kinds = ["sample", "sound-fx", "tone", "song"] as const;
  const lists = await Promise.all(
    kinds.map((kind) => generatedAudioProjectApi(kind).listProjects()),
  );
  const shown = newestHomeProjects(lists.flat(), [], 1 + FRESH_WORK_COUNT);
  const takes = shown.flatMap((item) => item.previewVariation?.id ?? item.variationId ?? []);
  const [jobs, details] = await Promise.all([
    takes.length > 0 ? loadJobs({ variationIds: takes.join() }, signal) : [],
    shown[0] && detailsOf(shown[0], signal),
  ]);
  const [newest, ...freshWork] = newestHomeProjects(shown, jobs, shown.length);
  return { newest, freshWork, details };
}

async function loadJobs(selection: Record<string, string>, signal: AbortSignal) {
  const path = `/api/inference?${new URLSearchParams(selection)}`;
  return (await apiGet<InferenceJobList>(path, { signal })).jobs;
}

/** The code that reads peaks stays out of the window's first load. */
function detailsOf(project: HomeProject, signal: AbortSignal) {
  return import("./hero-details").then(
    ({ loadHeroDetails }) => loadHeroDetails(project, signal),
    () => ({ tags: project.tagNames, bars: [] }),
  );
}
