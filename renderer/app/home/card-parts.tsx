import type { ComponentProps } from "react";
import { Link } from "react-router";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import {
  generatedAudioCreatePath,
  generatedAudioEditorPath,
} from "../../api/generated-audio-owner";
import { preloadGeneratedAudioEditor } from "../../editor/editor-loaders";
import { preloadRouteModule } from "../module-loaders";
import { formatCreationDuration, type HomeProject } from "./home-records";

type LinkProps = Omit<ComponentProps<typeof Link>, "to">;

export function ProjectLink({ project, ...props }: LinkProps & { project: HomeProject }) {
  const { projectKind, id, variationId } = project;
  const preload = () => preloadGeneratedAudioEditor(projectKind);
  const path = generatedAudioEditorPath(projectKind, id, variationId);
  return <Link to={path} onPointerEnter={preload} onFocus={preload} {...props} />;
}

export function CreateLink({ kind, ...props }: LinkProps & { kind: GeneratedAudioProjectKind }) {
  const path = generatedAudioCreatePath(kind);
  const preload = () => preloadRouteModule(path);
  return <Link to={path} onPointerEnter={preload} onFocus={preload} {...props} />;
}

export function UpdatedTime({ project: { updatedAt } }: { project: HomeProject }) {
  const time = new Date(updatedAt);
  if (Number.isNaN(time.getTime())) return null;
  const text = time.toLocaleString(undefined, {
    month: "short",
    day: "numeric",
    hour: "numeric",
    minute: "2-digit",
  });
  return <time dateTime={updatedAt}>Updated {text}</time>;
}

/** Each is null where it isn't known. */
export function durationAndTempo({ generation, tempoBpm }: HomeProject) {
  const tempo = tempoBpm ?? generation?.tempoBpm;
  const seconds = generation?.seconds ?? 0;
  return {
    duration: seconds > 0 ? formatCreationDuration(seconds) : null,
    tempo: tempo ? `${tempo} BPM` : null,
  };
}
