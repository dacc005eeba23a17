import type { ToneRecipe, ToneWorkflowInput } from "../../../shared/kinds/generated-audio-recipes";
import type {
  ToneProjectSummary,
  ToneVariationView,
} from "../../../shared/kinds/generated-audio-views";
import type { toneVariations } from "../../db/schema";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import type { PromptedKind } from "../kind";
import { musicalDirectionOf } from "../musical-direction";
import { getProject } from "../project-views";
import { promptedKind } from "../prompted-kind";
import { startWorkflow, type WorkflowStartInput } from "../workflows";
import { compileTonePrompt, resolveToneRecipe } from "./tone-generation";
import { tonePreparationSystemPrompt } from "./tone-preparation";
import { TONE_TEXTS } from "./tone-texts";

export const TONE_KIND: PromptedKind<{
  table: typeof toneVariations;
  input: ToneWorkflowInput;
  recipe: ToneRecipe;
  storedRecipe: ToneRecipe;
  summary: ToneProjectSummary;
  variation: ToneVariationView;
}> = promptedKind({
  id: "tone",
  ...JOB_OWNERS.tone,
  texts: TONE_TEXTS,
  tags: null,

  resolveRecipe: resolveToneRecipe,
  compilePrompt: compileTonePrompt,
  recipeToColumns: ({ mode, type, ...sameName }) => ({
    generationMode: mode,
    generationType: type,
    ...sameName,
  }),
  recipeFromRow: (row) => ({
    mode: row.generationMode,
    type: row.generationType,
    modelId: row.modelId,
    durationSeconds: row.durationSeconds,
    ...musicalDirectionOf(row),
    seed: row.seed,
    openingStyle: row.openingStyle,
    endingStyle: row.endingStyle,
    playbackIntent: row.playbackIntent,
  }),

  preparation: {
    operation: "tone-preparation",
    systemPrompt: (_currentTags, recipe) => tonePreparationSystemPrompt(recipe?.type),
  },

  previewColumns: ["generationType"],
  summaryView: ({ head, tempoBpm, state, timestamps }) => ({
    ...head,
    tempoBpm,
    ...state,
    ...timestamps,
  }),
  variationView: ({ state, seeds, outcome }, row, job) => ({
    id: row.id,
    toneProjectId: row.projectId,
    ...state,
    tempoBpm: job.tempoBpm ?? row.tempoBpm,
    musicalKey: row.musicalKey,
    ...seeds,
    generationType: row.generationType,
    toneRecipe: TONE_KIND.recipeFromRow(row),
    ...outcome,
  }),
});

export const getToneProject = (projectId: string) => getProject(TONE_KIND, projectId);

export const startToneWorkflow = (input: WorkflowStartInput<ToneWorkflowInput>) =>
  startWorkflow(TONE_KIND, input);
