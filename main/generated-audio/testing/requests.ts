import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import type {
  SampleWorkflowInput,
  SoundFxWorkflowInput,
  ToneWorkflowInput,
} from "../../../shared/kinds/generated-audio-recipes";

/** A simple request of each kind, for a model that all of them share. */
export const REQUESTS = {
  sample: {
    mode: "simple",
    modelId: "stable-audio-3-medium",
    prompt: "warm rhodes chords",
    type: "music",
    durationSeconds: 2,
    tempoBpm: 120,
    musicalKey: "C major",
    playbackIntent: "loop",
  } satisfies SampleWorkflowInput,
  "sound-fx": {
    mode: "simple",
    modelId: "stable-audio-3-medium",
    prompt: "glass shattering on concrete",
    durationSeconds: 2,
    playbackIntent: "one-shot",
    style: "cinematic",
  } satisfies SoundFxWorkflowInput,
  tone: {
    mode: "simple",
    modelId: "stable-audio-3-medium",
    prompt: "bright marimba motif",
    type: "ringtone",
    durationSeconds: 2,
    tempoBpm: 120,
    musicalKey: "C major",
    openingStyle: "immediate",
    endingStyle: "clean",
  } satisfies ToneWorkflowInput,
};

export function requestOf(kind: GeneratedAudioProjectKind) {
  if (kind === "song") throw new Error("A song has requests of its own, in songs/testing.");
  return REQUESTS[kind];
}
