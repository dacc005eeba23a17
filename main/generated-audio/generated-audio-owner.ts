import {
  GENERATED_AUDIO_LABELS,
  type GeneratedAudioProjectKind,
} from "../../shared/generated-audio";

export interface GeneratedAudioOwnerDescriptor {
  kind: GeneratedAudioProjectKind;
  label: string;
  /** The name of the collaborator that loads a project of this kind, not the function itself. */
  projectGetter: (typeof PROJECT_GETTERS)[GeneratedAudioProjectKind];
}

export function generatedAudioOwner(
  kind: GeneratedAudioProjectKind,
): GeneratedAudioOwnerDescriptor {
  return { kind, label: GENERATED_AUDIO_LABELS[kind], projectGetter: PROJECT_GETTERS[kind] };
}

const PROJECT_GETTERS = {
  sample: "getSampleProject",
  "sound-fx": "getSoundFxProject",
  tone: "getToneProject",
  song: "getSongProject",
} as const;
