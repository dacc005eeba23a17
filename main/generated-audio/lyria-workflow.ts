import { randomUUID } from "node:crypto";
import { InvalidRequestError } from "../../shared/errors";
import { isRecord } from "../../shared/guards";
import {
  compileLyriaPrompt,
  isLyriaModelId,
  type LyriaGenerationSettings,
  parseLyriaGenerationSettings,
} from "../../shared/lyria";
import type { MusicalKey } from "../../shared/musical-keys";
import { submitFiniteWork } from "../inference/admission";
import { prepareOutputPaths } from "../inference/artifacts/generated-artifacts";
import { lyriaJobFields } from "../inference/cloud-generation";
import type { NewInferenceJob } from "../inference/jobs/inference-job";
import { ownerReference } from "../inference/jobs/job-owners";
import { assertMcpGenerationAllowed } from "../services/mcp-preferences";
import type { GeneratedAudioKind, KindTypes } from "./kind";
import { mcpJobFields } from "./workflow-jobs";
import { acceptedVariation, type McpWorkflowRequest } from "./workflows";

/** What a kind makes of a request for Lyria. Nothing in it is left to chance or to a language model. */
interface LyriaTake {
  recipe: { tempoBpm: number | null; musicalKey: MusicalKey };
  userPrompt: string;
  /** The compiled prompt, around which Lyria's own instructions go. */
  direction: string;
  title: string;
  insert(variation: {
    variationId: string;
    lyrics: LyriaGenerationSettings;
    generationJob: NewInferenceJob;
  }): Promise<{ projectId: string; variationId: string }>;
}

/** Stores a request as a variation with its one job, and answers as soon as that is queued. */
export async function startLyriaWorkflow<T extends KindTypes>(
  kind: GeneratedAudioKind<T>,
  { workflow, mcp }: { workflow: object; mcp?: McpWorkflowRequest },
  takeWith: (settings: LyriaGenerationSettings) => LyriaTake | Promise<LyriaTake>,
) {
  const { modelId, settings } = lyriaWorkflowSettings({ ...workflow });
  if (mcp) await assertMcpGenerationAllowed(modelId);

  const inserted = await submitFiniteWork(modelId, async () => {
    const { recipe, userPrompt, direction, title, insert } = await takeWith(settings);
    const [id, variationId] = [randomUUID(), randomUUID()];
    const generationJob: NewInferenceJob = {
      id,
      kind: "lyria",
      modelId,
      request: {
        prompt: compileLyriaPrompt(direction, settings),
        originalPrompt: userPrompt,
        title,
        tempoBpm: recipe.tempoBpm,
        musicalKey: recipe.musicalKey,
        ...settings,
      },
      ...ownerReference(kind.id, variationId),
      ...lyriaJobFields(modelId),
      ...prepareOutputPaths(kind.id, modelId, id),
      ...(mcp && mcpJobFields(mcp)),
    };
    return insert({ variationId, lyrics: settings, generationJob });
  });
  return acceptedVariation(kind, inserted);
}

export const UNSUPPORTED_BY_LYRIA = [
  "seed",
  "steps",
  "cfg",
  "negativePrompt",
  "audioInputId",
  "audioInputStrength",
];

function lyriaWorkflowSettings(workflow: Record<string, unknown>) {
  const { modelId, qwenFill } = workflow;
  if (!isLyriaModelId(modelId))
    throw new InvalidRequestError("modelId must identify a Lyria model");
  const unsupported = UNSUPPORTED_BY_LYRIA.find((field) => (workflow[field] ?? "") !== "");
  if (unsupported) throw new InvalidRequestError(`${unsupported} is not supported by Lyria`);
  if (isRecord(qwenFill) && Object.values(qwenFill).some(Boolean)) {
    throw new InvalidRequestError("qwenFill is not supported by Lyria");
  }
  return { modelId, settings: parseLyriaGenerationSettings(workflow) };
}
