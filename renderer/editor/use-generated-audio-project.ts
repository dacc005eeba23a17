import { useEffect, useMemo } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { useStore } from "../ui/store";
import { ProjectLoader } from "./project-loader";

/** Loads one item, and follows it for as long as one of its takes is being made. */
export function useGeneratedAudioProject<Kind extends GeneratedAudioProjectKind>(
  projectId: string,
  kind: Kind,
) {
  // A loader serves one item, so an answer for the previous one has nowhere to land.
  const loader = useMemo(() => new ProjectLoader(projectId, kind), [projectId, kind]);
  useEffect(() => loader.start(), [loader]);
  const state = useStore(loader.state);
  const { refresh, refreshFresh, acceptProject, replaceVariation } = loader;
  return { ...state, refresh, refreshFresh, acceptProject, replaceVariation };
}
