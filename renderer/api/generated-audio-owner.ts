import {
  GENERATED_AUDIO_COLLECTIONS,
  GENERATED_AUDIO_LABELS,
  type GeneratedAudioCollection,
  type GeneratedAudioProjectKind,
} from "../../shared/generated-audio";

/** What the pages need to know about a kind of generated audio. */
interface GeneratedAudioOwner {
  kind: GeneratedAudioProjectKind;
  /** In headings and badges. */
  label: string;
  /** Inside sentences, like `plural`. */
  noun: string;
  plural: string;
  collection: GeneratedAudioCollection;
  libraryPath: string;
  /** The name that the project's id has in the editor's route. */
  projectIdParameter: string;
  supportsLoopPlayback: boolean;
  hasTagAssignments: boolean;
  /** Menus offer "Copy prompt" and "Reuse prompt". */
  hasPromptActions: boolean;
}

const GENERATED_AUDIO_OWNERS: Record<GeneratedAudioProjectKind, GeneratedAudioOwner> = {
  sample: {
    ...namesOf("sample", "sample"),
    projectIdParameter: "sampleId",
    supportsLoopPlayback: true,
    hasTagAssignments: true,
    hasPromptActions: true,
  },
  "sound-fx": {
    ...namesOf("sound-fx", "sound effect"),
    projectIdParameter: "soundFxId",
    supportsLoopPlayback: true,
    hasTagAssignments: true,
    hasPromptActions: true,
  },
  tone: {
    ...namesOf("tone", "tone"),
    projectIdParameter: "toneId",
    supportsLoopPlayback: true,
    hasTagAssignments: false,
    hasPromptActions: true,
  },
  song: {
    ...namesOf("song", "song"),
    projectIdParameter: "songId",
    supportsLoopPlayback: false,
    hasTagAssignments: false,
    hasPromptActions: false,
  },
};

export const AUDIOGRAM_ROUTE_PATTERN = "/audiogram/:projectKind/:projectId/:variationId";

export function getGeneratedAudioOwner(kind: GeneratedAudioProjectKind) {
  return GENERATED_AUDIO_OWNERS[kind] ?? unsupportedGeneratedAudioOwner(kind);
}

export function generatedAudioEditorPath(
  kind: GeneratedAudioProjectKind,
  projectId: string,
  variationId?: string | null,
) {
  const { libraryPath } = getGeneratedAudioOwner(kind);
  const query = variationId ? `?${new URLSearchParams({ variation: variationId })}` : "";
  return `${libraryPath}/${encodeURIComponent(projectId)}/editor${query}`;
}

export function generatedAudioEditorRoutePattern(kind: GeneratedAudioProjectKind) {
  const { libraryPath, projectIdParameter } = getGeneratedAudioOwner(kind);
  return `${libraryPath}/:${projectIdParameter}/editor`;
}

export function generatedAudioCreatePath(kind: GeneratedAudioProjectKind) {
  return `${getGeneratedAudioOwner(kind).libraryPath}/create`;
}

export function audiogramPath(
  kind: GeneratedAudioProjectKind,
  projectId: string,
  variationId: string,
) {
  return `/audiogram/${kind}/${encodeURIComponent(projectId)}/${encodeURIComponent(variationId)}`;
}

/** "/api/<collection>", followed by the segments. */
export function generatedAudioApiPath(kind: GeneratedAudioProjectKind, ...segments: string[]) {
  const { collection } = getGeneratedAudioOwner(kind);
  return ["/api", collection, ...segments.map(encodeURIComponent)].join("/");
}

function unsupportedGeneratedAudioOwner(value: unknown): never {
  throw new Error(`Unsupported generated-audio owner: ${String(value)}`);
}

function namesOf(kind: GeneratedAudioProjectKind, noun: string) {
  const collection = GENERATED_AUDIO_COLLECTIONS[kind];
  const label = GENERATED_AUDIO_LABELS[kind];
  return { kind, label, noun, plural: `${noun}s`, collection, libraryPath: `/${collection}` };
}
