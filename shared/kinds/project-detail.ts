import type { TolmiraProject } from "../projects";
import type {
  SampleProjectSummary,
  SoundFxProjectSummary,
  ToneProjectSummary,
} from "./generated-audio-views";
import type { SongProjectSummary } from "./song-views";

/** A Project with its members as their libraries list them, the newest member first. */
export interface TolmiraProjectDetail extends TolmiraProject {
  songs: SongProjectSummary[];
  samples: SampleProjectSummary[];
  soundFx: SoundFxProjectSummary[];
  tones: ToneProjectSummary[];
}
