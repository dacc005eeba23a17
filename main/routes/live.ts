import { Router } from "express";
import { isRecord } from "../../shared/guards";
import { INSTRUMENT_WINDOW_TITLES, isInstrumentId } from "../../shared/instruments";
import type { LiveEngine } from "../inference/live/live-engine";
import { invalidLiveRequest } from "../inference/live/live-errors";
import { LiveOperations } from "../inference/live/live-operations";
import {
  clearInstrumentAudioPromptSelections,
  clearInstrumentSelectionTokens,
  consumeInstrumentAudioPromptSelection,
} from "../instruments/audio-selections";
import { answerJson } from "./answer-json";
import { answerServiceError } from "./answer-service-error";
import { bodyShapes } from "./body-shapes";

const { exactBody, nonEmptyAllowedBody, emptyBody } = bodyShapes(invalidLiveRequest);

const ROSTER = ["promptRevision", "blendRevision", "prompts", "weights"];
const START = ["instrumentId", "modelId", "transport", "controls"];
const START_FIELDS = {
  jam: [...START, "mode", "prompt"],
  collider: [...START, ...ROSTER],
  vorel: [...START, ...ROSTER, "mode", "mixMode"],
};
const AUDIO_CLEAR_FIELDS = ["instrumentId", "promptId", ...ROSTER];
const AUDIO_FIELDS = [...AUDIO_CLEAR_FIELDS, "selectionToken"];

export function createLiveRouter(engine: LiveEngine) {
  const live = new LiveOperations(engine);
  const router = Router();

  function onSession(
    method: "post" | "put" | "patch" | "delete",
    path: string,
    work: (sessionId: string, body: unknown) => Promise<object>,
  ) {
    router[method](
      `/:sessionId${path}`,
      answerJson<{ sessionId: string }>(({ params, body }) => work(params.sessionId, body)),
    );
  }

  // What a hand sends many times a second is tried first.
  onSession("put", "/blend-weights", (sessionId, body) => {
    const fields = ["instrumentId", "promptRevision", "blendRevision", "weights"];
    const input = exactBody(body, fields, "Live blend request has invalid fields");
    return live.setLiveInferenceMultiBlendWeights(
      blendInstrumentOf(body) ?? "collider",
      sessionId,
      input,
    );
  });

  onSession("put", "/notes", (sessionId, body) => live.setLiveInferenceNotes(sessionId, body));

  onSession("patch", "", (sessionId, body) => {
    const message = "Live update request must contain prompt, controls, mode, or mixMode only";
    return live.updateLiveInference(
      sessionId,
      nonEmptyAllowedBody(body, ["prompt", "controls", "mode", "mixMode"], message),
    );
  });

  router.get("/", answerJson(engine.getLiveInferenceStatus));
  router.post(
    "/",
    answerJson(({ body }) => engine.startLiveInference(startBody(body)), 202),
  );
  router.delete(
    "/",
    answerJson(({ body }) => {
      emptyBody(body, "Live recovery request must not contain fields");
      return engine.recoverFailedLiveInference().then(forgetChosenFiles);
    }),
  );

  onSession("delete", "", (sessionId, body) => {
    emptyBody(body, "Live stop request must not contain fields");
    return engine.stopLiveInference(sessionId).then(forgetChosenFiles);
  });

  onSession("post", "/reset", (sessionId, body) => {
    emptyBody(body, "Live reset request must not contain fields");
    return live.resetLiveInference(sessionId);
  });

  for (const [action, transport] of [
    ["play", "playing"],
    ["pause", "paused"],
  ] as const) {
    onSession("post", `/${action}`, (sessionId, body) => {
      emptyBody(body, `Live ${action} request must not contain fields`);
      return live.setLiveInferenceTransport(sessionId, transport);
    });
  }

  onSession("put", "/prompt-roster", (sessionId, body) => {
    const fields = ["instrumentId", "revision", "blendRevision", "prompts", "weights"];
    const { revision, ...input } = exactBody(
      body,
      fields,
      "Live prompt roster request has invalid fields",
    );
    const id = blendInstrumentOf(body) ?? "collider";
    return live.setLiveInferenceMultiPrompts(id, sessionId, { ...input, promptRevision: revision });
  });

  onSession("put", "/midi-source", (sessionId, body) => {
    const { sourceId } = exactBody(
      body,
      ["sourceId"],
      "MIDI source request must contain only sourceId",
    );
    return live.setLiveInferenceMidiSource(sessionId, sourceId);
  });

  onSession("post", "/audio-prompt", (sessionId, body) => {
    const input = nonEmptyAllowedBody(
      body,
      AUDIO_FIELDS,
      "Audio prompt request has invalid fields",
    );
    const id = blendInstrumentOf(body);
    if (id)
      exactBody(
        body,
        AUDIO_FIELDS,
        `${INSTRUMENT_WINDOW_TITLES[id]} audio prompt request has invalid fields`,
      );
    else
      exactBody(
        body,
        ["selectionToken"],
        "Jam audio prompt request must contain only selectionToken",
      );

    const target = { instrumentId: id ?? "jam", sessionId, promptId: input.promptId } as const;
    const file = consumeInstrumentAudioPromptSelection(target, input.selectionToken);
    return id
      ? live.setLiveInferenceMultiAudioPrompt(id, sessionId, file, input)
      : live.setLiveInferenceAudioPrompt(sessionId, file);
  });

  onSession("delete", "/audio-prompt", (sessionId, body) => {
    const id = blendInstrumentOf(body);
    if (!id) {
      emptyBody(body, "Jam audio prompt clear request must not contain fields");
      clearInstrumentAudioPromptSelections("jam", sessionId);
      return live.clearLiveInferenceAudioPrompt(sessionId);
    }
    const message = `${INSTRUMENT_WINDOW_TITLES[id]} audio prompt clear request has invalid fields`;
    const input = exactBody(body, AUDIO_CLEAR_FIELDS, message);
    clearInstrumentAudioPromptSelections(id, sessionId);
    return live.clearLiveInferenceMultiAudioPrompt(id, sessionId, input);
  });

  return router.use(answerServiceError);
}

/** An unknown instrument is held to Collider's fields here, and refused by the engine. */
function startBody(body: unknown) {
  const anyField = Object.values(START_FIELDS).flat();
  const { instrumentId } = nonEmptyAllowedBody(
    body,
    anyField,
    "Live start request has invalid fields",
  );
  const id = isInstrumentId(instrumentId) ? instrumentId : "collider";
  return exactBody(
    body,
    START_FIELDS[id],
    `${INSTRUMENT_WINDOW_TITLES[id]} start request has invalid fields`,
  );
}

function blendInstrumentOf(body: unknown) {
  const id = isRecord(body) && body.instrumentId;
  return id === "collider" || id === "vorel" ? id : undefined;
}

function forgetChosenFiles<Answer>(answer: Answer) {
  clearInstrumentSelectionTokens();
  return answer;
}
