/*
 * Configures the generated-audio router for tones. A start request's body is turned into workflow
 * input by checking the fields that tones need and then adding the mode with its advanced fields;
 * the result goes to the tone workflow with the project id.
 */
import { memberOf, requireNumber } from "../../shared/fields";
import { MUSIC_ADVANCED_FIELDS } from "../../shared/kinds/generated-audio-presets";
import { TONE_GENERATION_TYPES } from "../../shared/kinds/tone-types";
import { musicalKey } from "../../shared/musical-keys";
import { toneModelId } from "../generated-audio/tones/tone-generation";
import { tonePresetStore } from "../generated-audio/tones/tone-presets";
import { startToneWorkflow, TONE_KIND } from "../generated-audio/tones/tone-projects";
import { createGeneratedAudioRouter } from "./generated-audio-router";
import { readWorkflowBody, withModeFields } from "./workflow-request";

export const tonesRouter = createGeneratedAudioRouter({
  kind: TONE_KIND,
  presets: tonePresetStore,
  start: (body, projectId) =>
    startToneWorkflow({ projectId, workflow: toneWorkflowInputFromBody(body) }),
});

function toneWorkflowInputFromBody(body: unknown) {
  const { fields, modelId, prompt } = readWorkflowBody(TONE_KIND, body, toneModelId);
  // Opening and ending style pass through as they came, while the other fields are checked or
  // parsed here.
  const common = {
    modelId,
    prompt,
    type: memberOf(
      "type",
      fields.type,
      TONE_GENERATION_TYPES,
      "must identify a supported tone type",
    ),
    durationSeconds: requireNumber("durationSeconds", fields.durationSeconds),
    tempoBpm: requireNumber("tempoBpm", fields.tempoBpm),
    musicalKey: musicalKey(fields.musicalKey),
    openingStyle: fields.openingStyle,
    endingStyle: fields.endingStyle,
  };
  // Outside advanced mode, a body that carries one of the advanced fields is refused instead of
  // having it ignored.
  return withModeFields(TONE_KIND, fields, common, MUSIC_ADVANCED_FIELDS);
}
