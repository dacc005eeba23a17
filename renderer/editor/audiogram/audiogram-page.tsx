import { Navigate, useParams } from "react-router";
import type { ExportedVariation } from "../../../shared/exports";
import { isGeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { useGeneratedAudioProject } from "../use-generated-audio-project";
import { AudiogramDesigner } from "./audiogram-designer";
import { audiogramTake } from "./audiogram-take";

export function AudiogramPage() {
  const { projectKind, projectId = "", variationId = "" } = useParams();
  if (!isGeneratedAudioProjectKind(projectKind)) return <Navigate to="/" replace />;
  const variation = { projectKind, projectId, variationId };
  return <AudiogramOfVariation key={`${projectId}/${variationId}`} {...variation} />;
}

/** Sends the user on to the nearest page that can help when the take can't become a video. */
function AudiogramOfVariation({ projectKind, projectId, variationId }: ExportedVariation) {
  const { project, loading, notFound } = useGeneratedAudioProject(projectId, projectKind);
  if (notFound) return <Navigate to={getGeneratedAudioOwner(projectKind).libraryPath} replace />;
  const take = project && audiogramTake(project, variationId);
  if (!take && !loading) {
    return <Navigate to={generatedAudioEditorPath(projectKind, projectId, variationId)} replace />;
  }
  return <AudiogramDesigner kind={projectKind} take={take} projectTitle={project?.title} />;
}
