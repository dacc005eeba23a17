import type {
  SampleRecipe,
  SampleWorkflowInput,
  StoredSampleRecipe,
} from "../../../shared/kinds/generated-audio-recipes";
import type {
  SampleProjectSummary,
  SampleVariationView,
} from "../../../shared/kinds/generated-audio-views";
import { isLyriaModelId, LYRIA_CLIP_MODEL_ID } from "../../../shared/lyria";
import type { sampleVariations } from "../../db/schema";
import { submitFiniteWork } from "../../inference/admission";
import { BackendUnavailableError } from "../../inference/inference-errors";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import type { GeneratedAudioKind } from "../kind";
import { musicalDirectionOf } from "../musical-direction";
import { getProject } from "../project-views";
import { sampleTags } from "../tags";
import { startWorkflow, type WorkflowStartInput } from "../workflows";
import { compileSamplePrompt, lyriaSettingsOf, resolveSampleRecipe } from "./sample-generation";
import { samplePreparationSystemPrompt } from "./sample-preparation";
import { SAMPLE_TEXTS } from "./sample-texts";

const LYRIA_CLIP_SECONDS = 30;
const LYRIA_SIDE_FILE_ENDINGS = [".partial", ".received", ".received.partial"];

export const SAMPLE_KIND: GeneratedAudioKind<{
  table: typeof sampleVariations;
  input: SampleWorkflowInput;
  recipe: SampleRecipe;
  storedRecipe: StoredSampleRecipe;
  summary: SampleProjectSummary;
  variation: SampleVariationView;
}> = {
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
    ...(isLyriaModelId(sameName.modelId) && {
      durationSeconds: sameName.modelId === LYRIA_CLIP_MODEL_ID ? LYRIA_CLIP_SECONDS : null,
      seed: null,
    }),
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
    // A Lyria job's own prompt has the lyrics in it, and Lyria chooses the length itself.
    ...(isLyriaModelId(row.modelId) && { prompt: row.compiledPrompt, seconds: lengthSeconds(row) }),
    ...lyriaSettingsOf(row),
    generatedText: job.generatedText,
    tempoBpm: job.tempoBpm ?? row.tempoBpm,
    musicalKey: row.musicalKey,
    ...seeds,
    sampleRecipe: recipeFromRow(row),
    ...outcome,
  }),

  sideFiles: (audioPath, modelId) =>
    isLyriaModelId(modelId)
      ? LYRIA_SIDE_FILE_ENDINGS.map((ending) => audioPath.replace(/\.wav$/, ending))
      : [],
};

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

function lengthSeconds({ sourceFrameCount, sourceSampleRateHz, durationSeconds }: SampleRow) {
  return sourceFrameCount && sourceSampleRateHz
    ? sourceFrameCount / sourceSampleRateHz
    : durationSeconds;
}
