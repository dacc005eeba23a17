import { InvalidRequestError } from "../../shared/errors";
import { memberOf, requireNumber } from "../../shared/fields";
import { MUSIC_ADVANCED_FIELDS } from "../../shared/kinds/generated-audio-presets";
import { SAMPLE_MODEL_IDS } from "../../shared/kinds/generated-audio-recipes";
import { isLyriaModelId, parseLyriaGenerationSettings } from "../../shared/lyria";
import { musicalKey } from "../../shared/musical-keys";
import { sampleGenerationType } from "../generated-audio/samples/sample-generation";
import { samplePresetStore } from "../generated-audio/samples/sample-presets";
import { SAMPLE_KIND, startSampleWorkflow } from "../generated-audio/samples/sample-projects";
import { SampleProjectError } from "../generated-audio/samples/sample-texts";
import { createGeneratedAudioRouter } from "./generated-audio-router";
import { readWorkflowBody, withModeFields } from "./workflow-request";

export const samplesRouter = createGeneratedAudioRouter({
  kind: SAMPLE_KIND,
  presets: samplePresetStore,
  start: (body, projectId) =>
    startSampleWorkflow({ projectId, workflow: sampleWorkflowInputFromBody(body) }),
});

const UNSUPPORTED_BY_LYRIA = [
  "seed",
  "steps",
  "cfg",
  "negativePrompt",
  "audioInputId",
  "audioInputStrength",
  "durationSeconds",
  "length",
];

function sampleWorkflowInputFromBody(body: unknown) {
  const { fields, modelId, prompt } = readWorkflowBody(SAMPLE_KIND, body, (id) =>
    memberOf(
      "modelId",
      id,
      SAMPLE_MODEL_IDS,
      "must identify a supported Stable Audio sample model",
    ),
  );
  const common = {
    modelId,
    prompt,
    type: sampleGenerationType(fields.type),
    ...(isLyriaModelId(modelId)
      ? lyriaFields(fields)
      : { durationSeconds: requireNumber("durationSeconds", fields.durationSeconds) }),
    tempoBpm: requireNumber("tempoBpm", fields.tempoBpm),
    musicalKey: musicalKey(fields.musicalKey),
    playbackIntent: fields.playbackIntent,
  };
  return withModeFields(SAMPLE_KIND, fields, common, MUSIC_ADVANCED_FIELDS);
}

function lyriaFields(fields: Record<string, unknown>) {
  const unsupported = UNSUPPORTED_BY_LYRIA.find((name) => (fields[name] ?? null) !== null);
  if (unsupported) {
    const message = `${unsupported} is not supported by Lyria; describe length in the prompt`;
    throw new SampleProjectError(400, message, "invalid_lyria_request");
  }
  if (fields.qwenFill) throw new InvalidRequestError("qwenFill is not supported by Lyria");
  // The duration stays a known field, because it may be sent as null.
  return { durationSeconds: undefined, ...parseLyriaGenerationSettings(fields) };
}
