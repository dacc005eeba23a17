import type {
  SampleRecipe,
  SampleWorkflowInput,
  StoredSampleRecipe,
} from "../../../shared/kinds/generated-audio-recipes";
import type {
  SampleProjectSummary,
  SampleVariationView,
} from "../../../shared/kinds/generated-audio-views";
import { isLyriaModelId } from "../../../shared/lyria";
import type { sampleVariations } from "../../db/schema";
import { submitFiniteWork } from "../../inference/admission";
import { BackendUnavailableError } from "../../inference/inference-errors";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import type { PromptedKind } from "../kind";
import {
  lyriaColumns,
  lyriaPromptAndLength,
  lyriaSettingsOf,
  lyriaSideFiles,
} from "../lyria-takes";
import { musicalDirectionOf } from "../musical-direction";
import { getProject } from "../project-views";
import { promptedKind } from "../prompted-kind";
import { sampleTags } from "../tags";
import { startWorkflow, type WorkflowStartInput } from "../workflows";
import { compileSamplePrompt, resolveSampleRecipe } from "./sample-generation";
import { samplePreparationSystemPrompt } from "./sample-preparation";
import { SAMPLE_TEXTS } from "./sample-texts";

export const SAMPLE_KIND: PromptedKind<{
  table: typeof sampleVariations;
  input: SampleWorkflowInput;
  recipe: SampleRecipe;
  storedRecipe: StoredSampleRecipe;
  summary: SampleProjectSummary;
  variation: SampleVariationView;
}> = promptedKind({
  id: "sample",
  ...JOB_OWNERS.sample,
  texts: SAMPLE_TEXTS,
  tags: sampleTags,

  resolveRecipe: resolveSampleRecipe,
  compilePrompt: compileSamplePrompt,
  recipeToColumns: ({ mode, type, ...sameName }, lyrics) => ({
    generationMode: mode,
    generationType: type,
    ...sameName,
    ...lyrics,
    ...lyriaColumns(sameName.modelId),
  }),
  recipeFromRow,

  preparation: {
    operation: "sample-preparation",
    systemPrompt: (currentTags, recipe) => samplePreparationSystemPrompt(currentTags, recipe?.type),
  },

  previewColumns: ["generationType", "playbackIntent"],
  summaryView: ({ head, tempoBpm, state, tags, timestamps }) => ({
    ...head,
    tempoBpm,
    ...state,
    tags,
    ...timestamps,
  }),
  variationView: ({ state, seeds, outcome }, row, job) => ({
    id: row.id,
    sampleProjectId: row.projectId,
    ...state,
    ...lyriaPromptAndLength(row),
    ...lyriaSettingsOf(row),
    generatedText: job.generatedText,
    tempoBpm: job.tempoBpm ?? row.tempoBpm,
    musicalKey: row.musicalKey,
    ...seeds,
    sampleRecipe: recipeFromRow(row),
    ...outcome,
  }),

  sideFiles: lyriaSideFiles,
});

export const getSampleProject = (projectId: string) => getProject(SAMPLE_KIND, projectId);

export function startSampleWorkflow(input: WorkflowStartInput<SampleWorkflowInput>) {
  const { modelId } = input.workflow;
  if (!isLyriaModelId(modelId)) return startWorkflow(SAMPLE_KIND, input);
  // Nothing runs Lyria jobs yet. Admission speaks first, about the cloud switch and the key.
  return submitFiniteWork(modelId, () => Promise.reject(new BackendUnavailableError()));
}

type SampleRow = typeof sampleVariations.$inferSelect;

function recipeFromRow(row: SampleRow): StoredSampleRecipe {
  return {
    mode: row.generationMode,
    type: row.generationType,
    modelId: row.modelId,
    durationSeconds: row.durationSeconds,
    ...musicalDirectionOf(row),
    seed: row.seed,
    playbackIntent: row.playbackIntent,
    ...lyriaSettingsOf(row),
  };
}
