import type { RegisteredKind } from "../inference/registered-kind";
import type { GeneratedAudioKind } from "./kind";
import { reconcileAllWorkflows, reconcileJob } from "./reconciliation";
import { SAMPLE_KIND } from "./samples/sample-projects";
import { SONG_KIND } from "./songs/song-projects";
import { SOUND_FX_KIND } from "./sound-fx/sound-fx-projects";
import { TONE_KIND } from "./tones/tone-projects";
import { finalizeJob } from "./variation-audio";

/** The kinds whose jobs the engine runs, in the order in which it reconciles them. */
export const REGISTERED_KINDS = [SAMPLE_KIND, SOUND_FX_KIND, TONE_KIND, SONG_KIND].map(
  (kind: GeneratedAudioKind): RegisteredKind => ({
    kind: kind.id,
    finalize: (finalization) => finalizeJob(kind, finalization),
    reconcileJob: (jobId) => reconcileJob(kind, jobId),
    reconcileAll: () => reconcileAllWorkflows(kind),
    textOperations: kind.textOperations,
    audioInputs: kind.audioInputs,
  }),
);
