// The live routes over the real engine and the stand-in helper.
import { readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { Router } from "express";
import { beforeAll, expect, it, onTestFinished } from "vitest";
import type { LiveHelperScript } from "../../platform/live-helper/script";
import type { LiveStartRequest } from "../../shared/instruments/live-requests";
import { createPcm16WaveHeader } from "../../shared/wave-header";
import { scriptLiveHelper } from "../../tests/rig/live-helper-script";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { useTestDatabase } from "../db/testing/test-database";
import { fakeWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import { isLiveInferenceReserved } from "../inference/inference-lease";
import { LiveEngine } from "../inference/live/live-engine";
import { realHelper } from "../inference/live/testing/real-helper";
import {
  A,
  audioPrompt,
  B,
  C,
  COLLIDER_START,
  JAM_START,
  SMALL,
  textPrompt,
  VOREL_START,
} from "../inference/live/testing/requests";
import {
  selectInstrumentAudioPrompt,
  selectVorelPrefillAudio,
} from "../instruments/audio-selections";
import { installModels } from "../models/testing/installed-models";
import { initSettings } from "../storage/settings";
import { createInstrumentsRouter } from "./instruments";
import { createLiveRouter } from "./live";
import { serveRouter } from "./testing/serve-router";

useTestDatabase();
// SMALL is the one model installed here. The refusals of the base model further down depend on
// that.
beforeAll(async () => {
  // Under another umask the model store would make the data folder too open for banks.
  process.umask(0o022);
  await initSettings();
  installModels(SMALL);
});

/**
 * Both routers share one engine, so a session started under `/live` is the one that Vorel's bank
 * and prefill routes find. The stop is registered before the server starts and also runs when an
 * assertion fails, so no session outlasts its test.
 */
async function serveLive(script?: LiveHelperScript) {
  const engine = new LiveEngine({ launchHelper: realHelper(script) });
  onTestFinished(async () => void (await engine.emergencyStopLiveInference()));
  const routers = Router()
    .use("/live", createLiveRouter(engine))
    .use(createInstrumentsRouter(engine));
  return { engine, api: await serveRouter("/api", routers) };
}

/**
 * Starts a session and returns what a test needs to steer it. The refusal's text is given to
 * `expect`, so a failed start shows its reason and not just a wrong status.
 */
async function play(start: LiveStartRequest, script?: LiveHelperScript) {
  const { engine, api } = await serveLive(script);
  const { status, body } = await api.post("/live", start);
  expect(status, body.error).toBe(202);
  const sessionId: string = body.session.id;
  // Replaces the file dialog with a fixed path but reads the status from the real engine, so a
  // selection is made against the session that is running.
  const pickerOf = (path: string) => ({
    chooseFile: async () => path,
    readStatus: engine.getLiveInferenceStatus,
  });
  return {
    api,
    sessionId,
    at: `/live/${sessionId}`,
    poll: async () => (await api.get("/live")).body.session,
    // Gives the token of a new selection, or undefined when none was made. `promptId` matters to
    // Collider, where a sound belongs to one prompt.
    async pick(path: string, promptId?: string) {
      const target = { instrumentId: start.instrumentId, sessionId, promptId };
      return (await selectInstrumentAudioPrompt(fakeWindow(), target, pickerOf(path)))
        ?.selectionToken;
    },
    // Selects a file and spends its token at once, so each call stands for one whole prefill.
    async prefill(path: string) {
      const selection = await selectVorelPrefillAudio(fakeWindow(), sessionId, pickerOf(path));
      return api.post("/vorel/prefill", { sessionId, selectionToken: selection?.selectionToken });
    },
  };
}

function fileOf(name: string, content: string | Uint8Array) {
  const path = join(temporaryFolder(), name);
  writeFileSync(path, content);
  return path;
}

/**
 * Writes a mono tone of 16-bit samples at 8000 Hz: one second is 8000 samples, or 16000 bytes
 * after the header. The peak of 9000 stays well within the 16-bit limit of 32767, and a step of a
 * third of a radian gives about 424 Hz.
 */
function toneFile(name: string, seconds: number) {
  const samples = Int16Array.from(
    { length: 8000 * seconds },
    (_, frame) => 9000 * Math.sin(frame / 3),
  );
  const header = createPcm16WaveHeader(8000, 1, samples.length);
  return fileOf(name, Buffer.concat([header, new Uint8Array(samples.buffer)]));
}

/**
 * Without a text, any string will do as the message, so such a case pins only the status and the
 * code.
 */
const refusal = (status: number, code: string, error?: string) => ({
  status,
  body: { code, error: error ?? expect.any(String) },
});

it("plays Jam: its notes, a MIDI keyboard's, new words, a pause, and the stop", async () => {
  // The keyboard already holds note 48, which must not sound in the session until its source is
  // chosen.
  const keyboard = { id: "-5", name: "Keys", connected: true, notes: [48] };
  const { api, at, poll } = await play(JAM_START, { midiSources: [keyboard] });
  // Sound takes a while to arrive from the helper, so the level is polled for up to 20 seconds.
  await expect
    .poll(async () => (await poll()).audioLevels.left, { timeout: 20_000 })
    .toBeGreaterThan(0);

  // The next request repeats sequence 4 and must be refused: a number has to be newer than the
  // last. Its empty list mustn't release the held notes, which the poll below confirms.
  await api.put(`${at}/notes`, { sequence: 4, notes: [64, 60] });
  expect(await api.put(`${at}/notes`, { sequence: 4, notes: [] })).toEqual(
    refusal(409, "stale_note_sequence"),
  );
  expect(await api.put(`${at}/midi-source`, { sourceId: "7" })).toEqual(
    refusal(409, "midi_source_unavailable"),
  );
  await api.put(`${at}/midi-source`, { sourceId: "-5" });
  // The keyboard's 48 is merged with 64 and 60, in ascending order.
  expect(await poll()).toMatchObject({ activeNotes: [48, 60, 64], outputDevice: null });
  // Rewrites the helper's script while it runs, now without the keyboard. Its note 48 must go
  // while the client's own notes stay, and the source remains listed as disconnected.
  scriptLiveHelper({ home: homedir() });
  expect(await poll()).toMatchObject({
    activeNotes: [60, 64],
    midiSources: [{ id: "-5", connected: false }],
  });

  // Changes several things at once. The text is trimmed, a control that isn't named keeps its
  // value, and the answer comes back while the prompt is still being processed.
  const { body } = await api.patch(at, { prompt: " AC/DC ", controls: { topK: 3 }, mode: "solo" });
  expect(body.session).toMatchObject({
    prompt: "AC/DC",
    promptStatus: "processing",
    controls: { topK: 3, temperature: 1.1 },
  });
  await api.post(`${at}/pause`);
  expect(await poll()).toMatchObject({
    mode: "solo",
    transport: "paused",
    promptTelemetry: { status: "ready", revision: 1 },
  });

  // Without a session id, this is refused as long as a session runs. Only the delete that names
  // the session stops it, and that must also release the reservation.
  expect(await api.delete("/live")).toEqual(refusal(409, "live_inference_busy"));
  expect(await api.delete(at)).toEqual({ status: 200, body: { session: null } });
  expect([await poll(), isLiveInferenceReserved()]).toEqual([null, false]);
});

it("gives Jam a picked sound once, and plays on when a file isn't one", async () => {
  const log = loggedErrors();
  const { api, at, poll, pick } = await play(JAM_START);
  // The backslash in the name is there for the label, which must show an underscore in its place.
  const tone = toneFile("a\\b.wav", 1);
  const load = async (path: string) =>
    api.post(`${at}/audio-prompt`, { selectionToken: await pick(path) });

  // A playlist under a .wav name that points to a playable tone. It must be refused although the
  // tone itself would decode, and the file's name must not reach the log.
  const playlist = fileOf("list.wav", `ffconcat version 1.0\nfile '${tone}'\n`);
  expect(await load(playlist)).toEqual(refusal(422, "audio_prompt_decode_failed"));
  expect(log.join()).not.toContain("list.wav");

  // The sound gets revision 1, so the refused playlist used up none. The same token sent again
  // must be unknown.
  const selectionToken = await pick(tone);
  const { body } = await api.post(`${at}/audio-prompt`, { selectionToken });
  expect(body.session.promptTelemetry).toEqual({
    kind: "audio",
    status: "ready",
    revision: 1,
    label: "a_b.wav",
  });
  expect(await api.post(`${at}/audio-prompt`, { selectionToken })).toEqual(
    refusal(404, "selection_not_found"),
  );
  // Taking the sound away returns Jam to its text, which counts as a new revision.
  await api.delete(`${at}/audio-prompt`);
  expect((await poll()).promptTelemetry).toEqual({ kind: "text", status: "ready", revision: 2 });
});

it("guards Collider's roster and blend by their revisions, and loads its one sound into slot 0", async () => {
  const { api, at, poll, pick } = await play(COLLIDER_START);
  const instrumentId = "collider";
  // C is a sound that hasn't been loaded yet, so a roster with it is refused until the audio route
  // has brought it in.
  const withSound = { prompts: [textPrompt(A), audioPrompt(C)], weights: { [A]: 1, [C]: 1 } };
  const roster = (revision: number, blendRevision: number) =>
    api.put(`${at}/prompt-roster`, { instrumentId, revision, blendRevision, ...withSound });
  // The blend revision is always 2 here, the next one after the start. `promptRevision` must name
  // the current roster, not a new one.
  const blend = (promptRevision: number, weights: object) =>
    api.put(`${at}/blend-weights`, { instrumentId, promptRevision, blendRevision: 2, weights });

  // Weights are held as shares of 1, so twice as much of A as of B reads 2/3 and 1/3.
  expect(await poll()).toMatchObject({
    weights: { [A]: 2 / 3, [B]: 1 / 3 },
    controls: { promptStrength: 5 },
  });
  // These three isolate the checks: first an old roster revision, then an old blend revision, then
  // new ones with a sound that isn't loaded. None may take effect, as the blends below still find
  // the roster at 1.
  expect(await roster(1, 2)).toEqual(
    refusal(409, "stale_prompt_revision", "Collider prompt revision is stale"),
  );
  expect(await roster(2, 1)).toEqual(
    refusal(409, "stale_blend_revision", "Collider blend revision is stale"),
  );
  expect(await roster(2, 2)).toEqual(
    refusal(
      409,
      "audio_prompt_not_loaded",
      "Collider audio prompts must be added through the audio-prompt endpoint",
    ),
  );
  // The roster is still at 1, so 2 doesn't match. The next blend has the right revision but names
  // C, which isn't in the roster.
  expect(await blend(2, { [A]: 1, [B]: 0 })).toEqual(refusal(409, "prompt_revision_mismatch"));
  expect(await blend(1, { [A]: 1, [C]: 0 })).toEqual(refusal(400, "validation"));
  // With A at 0, B's 0.1 is the whole sum, and 0.1 / 0.1 gives 1.
  expect((await blend(1, { [B]: 0.1, [A]: 0 })).body.session.weights).toEqual({ [A]: 0, [B]: 1 });
  expect(await api.patch(at, { mode: "solo" })).toEqual(
    refusal(400, "unsupported_instrument_operation"),
  );
  expect(await api.delete(`${at}/audio-prompt`)).toEqual(
    refusal(409, "unsupported_instrument_operation"),
  );

  const selectionToken = await pick(toneFile("tone.wav", 1), C);
  // The roster is at 1 and the blend at 2, so 3 is newer than both. Numbers may be skipped.
  const sound = { instrumentId, promptId: C, promptRevision: 3, blendRevision: 3 };
  await api.post(`${at}/audio-prompt`, { ...sound, ...withSound, selectionToken });
  // The roster refused earlier is accepted now that C is loaded.
  await roster(4, 4);
  // C stands first and in slot 0 although the request listed A before it. Both carry revision 4.
  expect((await poll()).prompts).toEqual([
    { id: C, kind: "audio", status: "ready", slot: 0, revision: 4, label: "tone.wav" },
    { id: A, kind: "text", status: "ready", slot: 1, revision: 4, label: "Jazz Piano Trio" },
  ]);

  // Removing the sound is a roster change too: it needs newer revisions, and the prompts and
  // weights that remain.
  const without = {
    ...sound,
    promptRevision: 5,
    blendRevision: 5,
    prompts: [textPrompt(A)],
    weights: { [A]: 1 },
  };
  expect((await api.delete(`${at}/audio-prompt`, without)).body.session.prompts).toHaveLength(1);
  // The repeat is stale as well, but it must be told that the sound is gone, so that check comes
  // first.
  expect(await api.delete(`${at}/audio-prompt`, without)).toEqual(
    refusal(409, "audio_prompt_not_loaded", "Collider audio prompt is no longer active"),
  );
});

it("keeps Vorel's state in a bank, and refuses a damaged one, a short prefill and another model", async () => {
  // Paused from the start, so that playing doesn't alter the state between saves and the banks can
  // be compared byte for byte.
  const { api, at, sessionId, poll, prefill } = await play({ ...VOREL_START, transport: "paused" });
  // The routes count slots from 0 and the file names from 1: slot 0 is kept in bank-1.
  const bank = (slot: number) =>
    join(homedir(), `Tolmira/Instruments/vorel/banks/${SMALL}/bank-${slot + 1}.safetensors`);
  const save = async (slot: number) => {
    expect((await api.post(`/vorel/banks/${slot}/save`, { sessionId })).body.action).toBe("saved");
    return readFileSync(bank(slot));
  };

  const factory = await save(0);
  expect((await prefill(toneFile("long.wav", 3))).body).toEqual({
    modelId: SMALL,
    resetTarget: "prefill",
  });
  // The prefill must have changed the state, or the comparisons that follow would prove nothing.
  const prefilled = await save(1);
  expect(prefilled).not.toEqual(factory);
  // The factory reset must undo the prefill, so this save equals the first one.
  await api.post("/vorel/factory-reset", { sessionId });
  expect(await save(2)).toEqual(factory);
  await api.post("/vorel/banks/1/load", { sessionId });
  // An ordinary reset goes back to the bank loaded last, not to the factory state, so slot 2 now
  // equals the prefilled bank.
  await api.post(`${at}/reset`);
  expect(await save(2)).toEqual(prefilled);

  // Cuts the last 4 bytes off, so the file is shorter than what was saved.
  writeFileSync(bank(0), factory.subarray(0, -4));
  expect(await api.post("/vorel/banks/0/load", { sessionId })).toEqual(
    refusal(400, "invalid_bank"),
  );
  expect(await prefill(toneFile("short.wav", 1))).toEqual(refusal(422, "prefill_audio_too_short"));
  // Selects a model other than the one the session runs on. An action on the session's state must
  // then be refused.
  await api.patch("/vorel/settings", { selectedModelId: "magenta-realtime-2-base" });
  expect(await api.post("/vorel/factory-reset", { sessionId })).toEqual(
    refusal(409, "model_mismatch"),
  );

  // After all these refusals the session must still be running and take changes.
  await api.patch(at, { mixMode: "surface", controls: { midiGateEnabled: true } });
  expect(await poll()).toMatchObject({
    status: "running",
    mixMode: "surface",
    controls: { midiGateEnabled: true },
  });
});

it.each([
  { op: "handshake", die: true },
  { op: "start", die: true },
  { op: "start", answer: "nonsense" },
  { op: "start", fail: "no_such_code" },
] as const)("answers 503 to a helper that does %o, and starts the next time", async (rule) => {
  // Each rule applies once, so the second start meets a helper that behaves. All four failures
  // must give the same general text, whether the helper died, answered nonsense or sent an unknown
  // code.
  const { api } = await serveLive({ rules: [{ ...rule, once: true }] });
  expect(await api.post("/live", JAM_START)).toEqual(
    refusal(503, "live_inference_unavailable", "The live inference service is unavailable"),
  );
  // A reservation left over from the failed start would make this one fail as busy.
  expect((await api.post("/live", JAM_START)).status).toBe(202);
});

it("refuses bodies of the wrong shape, and a model that isn't there", async () => {
  const { api } = await serveLive();
  const base = { modelId: "magenta-realtime-2-base" };
  // No session runs here, and `x` is no valid id. An array sent to play is refused for its shape
  // while an empty object gets as far as the session lookup, so the shape is checked first. The
  // missing base model is worded differently for Vorel and Jam.
  const cases = [
    ["post", "", {}, "Live start request has invalid fields"],
    ["post", "", [JAM_START], "Live start request has invalid fields"],
    ["post", "", { ...JAM_START, weights: {} }, "Jam start request has invalid fields"],
    [
      "post",
      "",
      { ...COLLIDER_START, instrumentId: "harp" },
      'instrumentId must be "jam", "collider", or "vorel"',
    ],
    [
      "post",
      "",
      { ...VOREL_START, ...base },
      "Install Vorel Base in Tolmira before starting Vorel",
    ],
    [
      "post",
      "",
      { ...JAM_START, ...base },
      "Install the selected Magenta RealTime 2 model before starting live inference",
    ],
    ["delete", "/x", { now: true }, "Live stop request must not contain fields"],
    ["post", "/x/play", [], "Live play request must not contain fields"],
    ["post", "/x/play", {}, "Live inference session not found"],
    [
      "put",
      "/x/blend-weights",
      { instrumentId: "jam", promptRevision: 1, blendRevision: 1, weights: {} },
      'instrumentId must be "collider"',
    ],
    [
      "post",
      "/x/audio-prompt",
      { instrumentId: "jam", selectionToken: "" },
      "Jam audio prompt request must contain only selectionToken",
    ],
    ["post", "/x/audio-prompt", { selectionToken: "" }, "sessionId must be a UUID"],
  ] as const;
  for (const [method, path, body, error] of cases) {
    expect((await api[method](`/live${path}`, body)).body.error).toBe(error);
  }
  // A refused start must not keep the reservation, or finite jobs would stay blocked.
  expect(isLiveInferenceReserved()).toBe(false);
});
