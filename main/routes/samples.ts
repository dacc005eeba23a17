/*
 * Turns sample requests into workflow inputs for the shared generated-audio router. A body is read
 * into common fields, and the model decides the next step: a Lyria model brings its own settings,
 * while another has to give a duration. The mode's own fields are added last.
 */
import { memberOf, requireNumber } from "../../shared/fields";
import { MUSIC_ADVANCED_FIELDS } from "../../shared/kinds/generated-audio-presets";
import { SAMPLE_MODEL_IDS } from "../../shared/kinds/generated-audio-recipes";
import { isLyriaModelId, parseLyriaGenerationSettings } from "../../shared/lyria";
import { musicalKey } from "../../shared/musical-keys";
import { sampleGenerationType } from "../generated-audio/samples/sample-generation";
import { samplePresetStore } from "../generated-audio/samples/sample-presets";
import { SAMPLE_KIND, startSampleWorkflow } from "../generated-audio/samples/sample-projects";
import { createGeneratedAudioRouter } from "./generated-audio-router";
import { readWorkflowBody, refuseUnsupportedByLyria, withModeFields } from "./workflow-request";

export const samplesRouter = createGeneratedAudioRouter({
  kind: SAMPLE_KIND,
  presets: samplePresetStore,
  start: (body, projectId) =>
    startSampleWorkflow({ projectId, workflow: sampleWorkflowInputFromBody(body) }),
});

function sampleWorkflowInputFromBody(body: unknown) {
  const { fields, modelId, prompt } = readWorkflowBody(SAMPLE_KIND, body, (id) =>
    memberOf(
      "modelId",
      id,
      SAMPLE_MODEL_IDS,
      "must identify a supported Stable Audio sample model",
    ),
  );
  // Members are evaluated in order, so a bad durationSeconds is refused before a bad tempoBpm.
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
  // The refusal comes before the settings are parsed. A truthy qwenFill counts as asked for, while
  // null or false does not.
  refuseUnsupportedByLyria(SAMPLE_KIND.texts, fields, Boolean(fields.qwenFill));
  // The duration stays a known field, because it may be sent as null.
  return { durationSeconds: undefined, ...parseLyriaGenerationSettings(fields) };
}
