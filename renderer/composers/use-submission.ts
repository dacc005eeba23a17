import { useEffect, useRef, useState } from "react";
import { describeFailure } from "../api/api-client";
import { type GenerationRequests, generatedAudioProjectApi } from "../api/generated-audio-api";
import type { ProjectView } from "../api/generated-audio-views";
import { useDiskSpace } from "../page-kit/disk-space";
import { useLatest } from "../ui/use-latest";
import type { ComposedKind, Draft } from "./drafts";
import { unsentPrompts } from "./unsent-prompt";

interface Accepted<K extends ComposedKind> {
  project: ProjectView<K>;
  variationId: string;
  draft: Draft<K>;
}

/**
 * From the click to the host's answer. Nothing is ever sent twice: after a failure the host may
 * have accepted all the same.
 */
export function useSubmission<K extends ComposedKind>(
  kind: K,
  projectId: string | undefined,
  onAccepted: (accepted: Accepted<K>) => unknown,
) {
  const { ensureDiskSpaceForGeneration, reportGenerationRefusal } = useDiskSpace();
  const [generating, setGenerating] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const report = useLatest(onAccepted);
  // Not state: a second click can come before the next render.
  const running = useRef(false);
  const visit = useRef(0);

  // Leaving overtakes what is under way, so that its answer moves nobody to another page.
  useEffect(() => () => void visit.current++, [projectId]);

  async function post(draft: Draft<K>, request: GenerationRequests[K]) {
    const api = generatedAudioProjectApi(kind);
    try {
      const accepted = await (projectId === undefined
        ? api.createProject(request)
        : api.createVariation(projectId, request));
      setFailure(null);
      // Also when the user has left meanwhile, or they would send the same words again.
      if (unsentPrompts.get(kind)?.trim() === draft.prompt.trim()) unsentPrompts.delete(kind);
      return { ...accepted, draft };
    } catch (error) {
      reportGenerationRefusal(error);
      setFailure(describeFailure(error));
      return null;
    }
  }

  async function submit(draft: Draft<K>, request: GenerationRequests[K]) {
    if (running.current) return;
    running.current = true;
    const own = visit.current;
    const isCurrent = () => own === visit.current;
    setGenerating(true);
    try {
      if (!(await ensureDiskSpaceForGeneration()) || !isCurrent()) return;
      const accepted = await post(draft, request);
      if (accepted && isCurrent()) await report.current(accepted);
    } finally {
      running.current = false;
      setGenerating(false);
    }
  }

  return { generating, failure, submit, setFailure };
}
