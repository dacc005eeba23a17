import { useEffect, useMemo, useSyncExternalStore } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { ProjectLoader } from "./project-loader";

/** Loads one item, and follows it for as long as one of its takes is being made. */
export function useGeneratedAudioProject<Kind extends GeneratedAudioProjectKind>(
  projectId: string,
  kind: Kind,
) {
  // A loader serves one item, so an answer for the previous one has nowhere to land.
  const loader = useMemo(() => new ProjectLoader(projectId, kind), [projectId, kind]);
  useEffect(() => loader.start(), [loader]);
  const state = useSyncExternalStore(loader.subscribe, loader.getSnapshot);
  const { refresh, refreshFresh, acceptProject, replaceVariation } = loader;
  return { ...state, refresh, refreshFresh, acceptProject, replaceVariation };
}
