import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { eq } from "drizzle-orm";
import { type LyriaModelId, parseLyriaGenerationSettings } from "../../../shared/lyria";
import { getDb } from "../../db/database";
import { inferenceJobs } from "../../db/schema";
import { prepareOutputPaths } from "../../inference/artifacts/generated-artifacts";
import type { NewInferenceJob } from "../../inference/jobs/inference-job";
import { ownerReference } from "../../inference/jobs/job-owners";
import { newAudioJob } from "../../inference/testing/stored-jobs";
import { waveBytes } from "../../inference/testing/wave-bytes";
import type { GeneratedAudioKind, PromptedKind } from "../kind";
import { getProject } from "../project-views";
import { resolveSampleRecipe } from "../samples/sample-generation";
import { SAMPLE_KIND } from "../samples/sample-projects";
import { SOUND_FX_KIND } from "../sound-fx/sound-fx-projects";
import { TONE_KIND } from "../tones/tone-projects";
import { finalizeJob } from "../variation-audio";
import { insertWorkflow } from "../workflow-insert";
import { REQUESTS, requestOf } from "./requests";

// Variations in any state, put straight into the store.

export const KINDS: PromptedKind[] = [SAMPLE_KIND, SOUND_FX_KIND, TONE_KIND];
export const METADATA = { sampleRateHz: 44_100, channelCount: 2, frameCount: 4410 };

export type JobColumns = Partial<typeof inferenceJobs.$inferInsert>;
export type StoredTake = Awaited<ReturnType<typeof storedTake>>;

interface TakeOptions {
  projectId?: string;
  job?: JobColumns;
  /** Gives the generation job a preparation job to wait for. */
  preparation?: JobColumns;
}

/** A queued variation titled "Draft", in a new project unless one is given. */
export async function storedTake(kind: PromptedKind, options: TakeOptions = {}) {
  const request = requestOf(kind.id);
  const recipe = kind.resolveRecipe(request, 7);
  const variationId: string = randomUUID();
  const owner = ownerReference(kind.id, variationId);
  const preparationJob = options.preparation && { ...newPreparationJob(kind), ...owner };
  const generationJob = newAudioJob({
    modelId: recipe.modelId,
    blockedByJobId: preparationJob?.id,
    ...owner,
  });
  const { projectId } = await insertWorkflow(kind, {
    projectId: options.projectId,
    ...promptColumns(request.prompt, kind.compilePrompt(request.prompt, recipe)),
    variationId,
    recipe,
    preparationJob,
    generationJob,
  });
  await changeJob(generationJob.id, { tempoBpm: recipe.tempoBpm, ...options.job });
  if (preparationJob) await changeJob(preparationJob.id, options.preparation);
  return {
    projectId,
    variationId,
    jobId: generationJob.id,
    preparationJobId: preparationJob?.id ?? "",
    outputPath: `${generationJob.outputPath}`,
  };
}

/** A variation with its WAV and peaks file. The first one of a project is official. */
export async function finishedTake(kind: PromptedKind, projectId?: string) {
  const take = await storedTake(kind, { projectId, job: { status: "running" } });
  writeFileSync(take.outputPath, waveBytes(METADATA.frameCount));
  writeFileSync(`${take.outputPath}.peaks.dat`, "peaks");
  await finalizeJob(kind, { ...take, result: { seed: 7 }, metadata: METADATA });
  return take;
}

/** A queued sample of a Lyria model, sung to lyrics of its own. */
export async function storedLyriaTake(modelId: LyriaModelId): Promise<StoredTake> {
  const recipe = resolveSampleRecipe({ ...REQUESTS.sample, modelId }, 0);
  const lyrics = parseLyriaGenerationSettings({ lyricsMode: "custom", lyricsText: "la la" });
  const [jobId, variationId] = [randomUUID(), randomUUID()];
  const paths = prepareOutputPaths("sample", modelId, jobId);
  const { projectId } = await insertWorkflow(SAMPLE_KIND, {
    ...promptColumns("choir", "Prompt: choir"),
    variationId,
    recipe,
    lyrics,
    generationJob: {
      id: jobId,
      kind: "lyria",
      modelId,
      executionBackend: "gemini",
      providerModelId: modelId,
      providerKeyFingerprint: "f".repeat(64),
      sampleVariationId: variationId,
      request: {
        prompt: "Sing la la",
        originalPrompt: "choir",
        title: null,
        tempoBpm: null,
        musicalKey: null,
        ...lyrics,
      },
      ...paths,
    },
  });
  return { projectId, variationId, jobId, preparationJobId: "", outputPath: paths.outputPath };
}

export async function changeJob(id: string, columns?: JobColumns) {
  await getDb()
    .update(inferenceJobs)
    .set({ id, ...columns })
    .where(eq(inferenceJobs.id, id));
}

export async function projectOf(kind: GeneratedAudioKind, { projectId }: { projectId: string }) {
  const project = await getProject(kind, projectId);
  if (!project) throw new Error("The project is gone.");
  return project;
}

function promptColumns(userPrompt: string, compiledPrompt: string) {
  return {
    projectTitle: "Draft",
    initialUserPrompt: userPrompt,
    userPrompt,
    fallbackPrompt: compiledPrompt,
    compiledPrompt,
  };
}

function newPreparationJob(kind: PromptedKind): NewInferenceJob {
  return {
    id: randomUUID(),
    kind: "qwen",
    modelId: "qwen3-1.7b",
    request: {
      prompt: "keys",
      operation: kind.preparation.operation,
      system: "Prepare it.",
      currentTags: kind.tags && [],
      modelSize: "1.7B",
      modelPath: "/qwen",
      maxTokens: 1536,
      temperature: 0.3,
      examples: null,
    },
  };
}
