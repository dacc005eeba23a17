/*
 * Joins, for each kind of generated audio, its general description with the models an AI client
 * may name and the function that starts a generation. Code that handles a tool call can look a
 * kind up in `MCP_KINDS` and treat all alike.
 */
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { SAMPLE_MODEL_IDS, SOUND_FX_MODEL_IDS } from "../../shared/kinds/generated-audio-recipes";
import { SONG_MODEL_IDS } from "../../shared/kinds/song-models";
import { TONE_MODEL_IDS } from "../../shared/kinds/tone-types";
import type { GeneratedAudioKind } from "../generated-audio/kind";
import { SAMPLE_KIND, startSampleWorkflow } from "../generated-audio/samples/sample-projects";
import { SONG_KIND } from "../generated-audio/songs/song-projects";
import { startSongWorkflow } from "../generated-audio/songs/song-workflow";
import { SOUND_FX_KIND, startSoundFxWorkflow } from "../generated-audio/sound-fx/sound-fx-projects";
import { startToneWorkflow, TONE_KIND } from "../generated-audio/tones/tone-projects";
import type { McpWorkflowRequest } from "../generated-audio/workflows";

interface McpKind extends GeneratedAudioKind {
  /**
   * The ids offered for the kind, local and cloud together.
   */
  modelIds: readonly string[];
  /** Each kind takes a `workflow` of its own type: the one that its schema gives. */
  start(input: { projectId?: string; workflow: never; mcp: McpWorkflowRequest }): Promise<{
    /**
     * `variationId` names the variation this start made, and the entry with that id in
     * `variations` gives its job.
     */
    project: { variations: { id: string; generationJobId: string }[] };
    variationId: string;
  }>;
}

/**
 * The `Record` type makes a new kind fail to compile until it has an entry here.
 */
export const MCP_KINDS: Record<GeneratedAudioProjectKind, McpKind> = {
  song: { ...SONG_KIND, modelIds: SONG_MODEL_IDS, start: startSongWorkflow },
  sample: { ...SAMPLE_KIND, modelIds: SAMPLE_MODEL_IDS, start: startSampleWorkflow },
  "sound-fx": { ...SOUND_FX_KIND, modelIds: SOUND_FX_MODEL_IDS, start: startSoundFxWorkflow },
  tone: { ...TONE_KIND, modelIds: TONE_MODEL_IDS, start: startToneWorkflow },
};
