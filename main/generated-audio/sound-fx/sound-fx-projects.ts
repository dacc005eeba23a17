import type {
  SoundFxRecipe,
  SoundFxWorkflowInput,
} from "../../../shared/kinds/generated-audio-recipes";
import type {
  SoundFxProjectSummary,
  SoundFxVariationView,
} from "../../../shared/kinds/generated-audio-views";
import type { soundFxVariations } from "../../db/schema";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import type { PromptedKind } from "../kind";
import { getProject } from "../project-views";
import { promptedKind } from "../prompted-kind";
import { soundFxTags } from "../tags";
import { startWorkflow, type WorkflowStartInput } from "../workflows";
import { compileSoundFxPrompt, resolveSoundFxRecipe } from "./sound-fx-generation";
import { soundFxPreparationSystemPrompt } from "./sound-fx-preparation";
import { SOUND_FX_TEXTS } from "./sound-fx-texts";

export const SOUND_FX_KIND: PromptedKind<{
  table: typeof soundFxVariations;
  input: SoundFxWorkflowInput;
  recipe: SoundFxRecipe;
  storedRecipe: SoundFxRecipe;
  summary: SoundFxProjectSummary;
  variation: SoundFxVariationView;
}> = promptedKind({
  id: "sound-fx",
  ...JOB_OWNERS["sound-fx"],
  texts: SOUND_FX_TEXTS,
  tags: soundFxTags,

  resolveRecipe: resolveSoundFxRecipe,
  compilePrompt: compileSoundFxPrompt,
  recipeToColumns: ({ mode, ...sameName }) => ({ generationMode: mode, ...sameName }),
  recipeFromRow: (row) => ({
    mode: row.generationMode,
    modelId: row.modelId,
    durationSeconds: row.durationSeconds,
    style: row.style,
    mood: row.mood,
    production: row.production,
    recordingMedium: row.recordingMedium,
    effects: row.effects,
    seed: row.seed,
    playbackIntent: row.playbackIntent,
  }),

  preparation: { operation: "sound-fx-preparation", systemPrompt: soundFxPreparationSystemPrompt },

  previewColumns: ["style", "playbackIntent"],
  summaryView: ({ head, state, tags, timestamps }) => ({ ...head, ...state, tags, ...timestamps }),
  variationView: ({ state, seeds, outcome }, row) => ({
    id: row.id,
    soundFxProjectId: row.projectId,
    ...state,
    ...seeds,
    soundFxRecipe: SOUND_FX_KIND.recipeFromRow(row),
    ...outcome,
  }),
});

export const getSoundFxProject = (projectId: string) => getProject(SOUND_FX_KIND, projectId);

export const startSoundFxWorkflow = (input: WorkflowStartInput<SoundFxWorkflowInput>) =>
  startWorkflow(SOUND_FX_KIND, input);
