/*
 * Configures the generated-audio router for sound effects. A start request's body is read in
 * stages: the shared reader takes the model and prompt, the mode step adds the advanced fields and
 * refuses unknown ones, and a trial compile checks the result before the workflow starts.
 */
import { requireNumber } from "../../shared/fields";
import { SOUND_FX_ADVANCED_FIELDS } from "../../shared/kinds/generated-audio-presets";
import { normalizePrompt } from "../generated-audio/recipe-fields";
import {
  compileSoundFxPrompt,
  resolveSoundFxRecipe,
  soundFxModelId,
} from "../generated-audio/sound-fx/sound-fx-generation";
import { soundFxPresetStore } from "../generated-audio/sound-fx/sound-fx-presets";
import { SOUND_FX_KIND, startSoundFxWorkflow } from "../generated-audio/sound-fx/sound-fx-projects";
import { createGeneratedAudioRouter } from "./generated-audio-router";
import { readWorkflowBody, withModeFields } from "./workflow-request";

export const soundFxRouter = createGeneratedAudioRouter({
  kind: SOUND_FX_KIND,
  presets: soundFxPresetStore,
  start: (body, projectId) =>
    startSoundFxWorkflow({ projectId, workflow: soundFxWorkflowInputFromBody(body) }),
  servesTagVocabulary: true,
  explainsStreamFailures: true,
});

function soundFxWorkflowInputFromBody(body: unknown) {
  const { fields, modelId, prompt } = readWorkflowBody(SOUND_FX_KIND, body, soundFxModelId);
  // The keys of this object also form the list of accepted fields. playbackIntent and style
  // therefore stay listed even when undefined; dropping one would make requests that carry it
  // fail.
  const common = {
    modelId,
    prompt,
    durationSeconds: requireNumber("durationSeconds", fields.durationSeconds),
    playbackIntent: fields.playbackIntent,
    style: fields.style,
  };
  const input = withModeFields(SOUND_FX_KIND, fields, common, SOUND_FX_ADVANCED_FIELDS);
  // A dry run, so that every fault of the request is told before a missing model is.
  compileSoundFxPrompt(normalizePrompt(prompt), resolveSoundFxRecipe(input, 0));
  return input;
}
