import { useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import type { InferenceJobStatus } from "../../shared/inference";
import { audiogramPath } from "../api/generated-audio-owner";
import type { ProjectView, VariationView } from "../api/generated-audio-views";
import { useAppSettings } from "../page-kit/app-settings";
import { lazyComponent } from "../page-kit/lazy-component";
import { GeneratedAudioEditorLoading } from "./editor-placeholder";
import { becameCompleted, generationStatusLabel, variationProgressLabel } from "./editor-view";
import { useTrimSaves } from "./trim/trim-saves";
import { loadGeneratedAudioVariationEditor } from "./trim/variation-editor-loader";

const VariationEditor = lazyComponent(
  loadGeneratedAudioVariationEditor,
  (module) => module.GeneratedAudioVariationEditor,
);

interface EditorStageProps {
  project: ProjectView;
  variation: VariationView;
}

/** The selected take: its trim editor, or what stands in for that while it has no audio. */
export function EditorStage({ project, variation }: EditorStageProps) {
  const { id: projectId, projectKind } = project;
  const navigate = useNavigate();
  const trimSaves = useTrimSaves();
  const autoplay = useAutoplay(project.variations, variation.id);
  const placeholder = { projectKind, audio: variation };

  if (variation.status !== "completed" || !variation.trim) {
    const { label, progress } = variationProgressLabel(variation) ?? {};
    const message = label ?? generationStatusLabel(variation.status);
    const reason = !label && variation.error?.message !== message ? variation.error?.message : null;
    return (
      <GeneratedAudioEditorLoading
        key={variation.id}
        {...placeholder}
        loading={label !== undefined}
        message={message}
        progress={progress}
        detail={typeof progress === "number" ? `${progress}%` : reason}
      />
    );
  }
  return (
    <VariationEditor
      key={variation.id}
      projectKind={projectKind}
      projectTitle={project.title}
      variation={variation}
      saveQueue={trimSaves.trimQueueForVariation(project, variation)}
      {...autoplay}
      onCreateAudiogram={() => navigate(audiogramPath(projectKind, projectId, variation.id))}
      fallback={
        <GeneratedAudioEditorLoading brief {...placeholder} message="Loading waveform editor…" />
      }
    />
  );
}

/** A take plays by itself once, if it is the selected one when it is seen to finish. */
function useAutoplay(variations: readonly VariationView[], selectedId: string) {
  const { settings, loading } = useAppSettings();
  const enabled = !loading && settings.autoplayCompletedGenerations;
  const lastSeenStatus = useRef(new Map<string, InferenceJobStatus>());
  const [finishedId, setFinishedId] = useState<string | null>(null);
  if (finishedId !== null && !loading && !enabled) setFinishedId(null);

  useEffect(() => {
    for (const { id, status } of variations) {
      const finished = becameCompleted(lastSeenStatus.current.get(id), status);
      if (finished && id === selectedId) setFinishedId(id);
      lastSeenStatus.current.set(id, status);
    }
  }, [variations, selectedId]);

  return {
    autoPlay: enabled && finishedId === selectedId,
    onAutoPlayAttempt: () => setFinishedId(null),
  };
}
