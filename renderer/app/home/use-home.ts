import { useEffect, useState } from "react";
import type { PublicInferenceJob } from "../../../shared/inference";
import { apiGet } from "../../api/api-client";
import { generatedAudioProjectApi } from "../../api/project-api";
import type { HeroDetails } from "./hero-details";
import {
  type HomeProject,
  type HomeWeekSummary,
  newestHomeProjects,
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

async function loadHome(signal: AbortSignal): Promise<Home> {
  const [{ jobs }, { summaries, details }] = await Promise.all([
    apiGet<{ jobs: PublicInferenceJob[] }>("/api/inference", { signal }),
    loadItems(signal),
  ]);
  const [newest, ...freshWork] = newestHomeProjects(summaries, jobs, 1 + FRESH_WORK_COUNT);
  return {
    hero: newest && details ? { project: newest, ...details } : null,
    freshWork,
    week: summarizeLastSevenDays(jobs, new Date()),
    loadError: null,
  };
}

/** The hero's details need no job, so they don't wait for the longest answer. */
async function loadItems(signal: AbortSignal) {
  const kinds = ["sample", "sound-fx", "tone", "song"] as const;
  const lists = await Promise.all(
    kinds.map((kind) => generatedAudioProjectApi(kind).listProjects()),
  );
  const summaries = lists.flat();
  const [newest] = newestHomeProjects(summaries, [], 1);
  return { summaries, details: newest && (await detailsOf(newest, signal)) };
}

/** The code that reads peaks stays out of the window's first load. */
function detailsOf(project: HomeProject, signal: AbortSignal) {
  return import("./hero-details").then(
    ({ loadHeroDetails }) => loadHeroDetails(project, signal),
    () => ({ tags: project.tagNames, bars: [] }),
  );
}
