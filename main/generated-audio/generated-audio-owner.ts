import {
  GENERATED_AUDIO_LABELS,
  type GeneratedAudioProjectKind,
} from "../../shared/generated-audio";

interface GeneratedAudioOwnerDescriptor {
  readonly kind: GeneratedAudioProjectKind;
  readonly label: string;
  /** The name of the collaborator that loads a project of this kind, not the function itself. */
  readonly projectGetter: `get${"Sample" | "SoundFx" | "Tone" | "Song"}Project`;
}

/** Where the host asks what a kind is called and who loads it. The pages share the labels. */
export function generatedAudioOwner(kind: GeneratedAudioProjectKind) {
  return OWNERS[kind];
}

const OWNERS = {
  sample: owner("sample", "getSampleProject"),
  "sound-fx": owner("sound-fx", "getSoundFxProject"),
  tone: owner("tone", "getToneProject"),
  song: owner("song", "getSongProject"),
};

function owner(
  kind: GeneratedAudioProjectKind,
  projectGetter: GeneratedAudioOwnerDescriptor["projectGetter"],
): GeneratedAudioOwnerDescriptor {
  return { kind, label: GENERATED_AUDIO_LABELS[kind], projectGetter };
}
