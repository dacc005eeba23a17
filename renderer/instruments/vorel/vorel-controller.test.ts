/*
 * Runs the real controller against a fake host and checks both ends: what the controller describes
 * and what the host holds. The tests make the host refuse a route, lose an answer or change its
 * session unasked, then let time go by with pass. Its milliseconds follow the channels' delays: 75
 * for a live push, 750 for a retry, and more than 180 for the layout store.
 */
import { expect, it } from "vitest";
import { nodeName, withNodeChanged, withoutNode } from "../mix/mix-surface";
import { BASE, FakeLiveHost, pass, SMALL, surfaceOf } from "../session/testing/fake-live-host";
import { VorelController } from "./vorel-controller";

/**
 * The texts become the stored surface before the controller opens. With none there is nothing to
 * play, so no session starts.
 */
async function open(...texts: string[]) {
  const host = new FakeLiveHost();
  host.surface = surfaceOf(...texts);
  const vorel = await host.open(VorelController);
  // Reads the surface at the time of the call, so edits in a row build on each other. A text
  // counts as a roster edit, a weight doesn't.
  const change = (id: string, edit: { text: string } | { weight: number }) =>
    vorel.updateSurface(
      withNodeChanged(vorel.surface, id, edit),
      "text" in edit ? "semantic" : "weights",
    );
  return { host, vorel, change };
}

it("starts with its first prompt, and stops with its last", async () => {
  const { host, vorel } = await open();
  expect([vorel.describe().phase, host.session]).toEqual(["ready", null]);
  vorel.addTextPrompt();
  await pass();
  await vorel.addAudioPrompt();
  const [text, audio] = vorel.surface.nodes.map(({ id }) => id);
  // The audio prompt stays, so the session goes on with it alone.
  vorel.updateSurface(withoutNode(vorel.surface, text ?? ""), "semantic");
  await pass(75);
  expect(host.roster).toEqual(["loop.wav"]);

  await vorel.removeAudioPrompt(audio ?? "");
  // Longer than the layout store's 180 ms, so the empty surface has reached the store as well.
  await pass(200);
  expect(vorel.describe()).toMatchObject({ phase: "ready", nodes: [], error: null });
  expect([host.session, host.surface.prompts]).toEqual([null, []]);
});

it("keeps an edit that outlasts its session, and leaves the restart to the player", async () => {
  const { host, vorel, change } = await open("Strings");
  await vorel.addAudioPrompt();
  host.session = null;
  await pass(50);
  // The session is already known to be gone, so the edit is kept but starts nothing. The restart
  // then carries "Cellos" without the audio prompt.
  change("strings", { text: "Cellos" });
  await pass();
  expect([vorel.describe().phase, host.session]).toEqual(["error", null]);
  await vorel.session.initialize();
  expect([host.roster, vorel.describe().error]).toEqual([["Cellos"], null]);
});

it("sends a refused roster until it is taken, and then takes back only its own error", async () => {
  const { host, vorel, change } = await open("Strings", "Drums");
  // The roster is refused at 75 ms and at 825 ms and taken at the third try. The topK change gets
  // through in between without clearing the roster's error.
  host.refuse("PUT prompt-roster", { times: 2 });
  change("drums", { text: "Tabla" });
  change("strings", { weight: 0 });
  await pass(75);
  vorel.updateSettings({ topK: 9 });
  await pass(750);
  expect([vorel.describe().error, host.session?.controls.topK]).toEqual([
    "No PUT prompt-roster.",
    9,
  ]);
  await pass(750);
  expect([vorel.describe().error, host.roster]).toEqual([null, ["Strings", "Tabla"]]);
  expect(host.session?.weights).toEqual({ strings: 0, drums: 1 });
});

it("goes on blending after a refused file and a lost answer", async () => {
  const { host, vorel, change } = await open("Strings", "Drums");
  host.refuse("POST audio-prompt");
  await vorel.addAudioPrompt();
  host.loseAnswer("PUT blend-weights");
  // Strings stays at 1, so drums should become 0.25 / 1.25 = 0.2. The lost answer is made up for
  // by a status, hence a single PUT, and the error of the refused file stays.
  change("drums", { weight: 0.25 });
  await pass(1000);
  expect([host.session?.weights.drums, host.sentTo("PUT blend-weights").length]).toEqual([0.2, 1]);
  expect(vorel.describe().error).toBe("No POST audio-prompt.");
});

it("holds the roster, but not the weights, while audio is processed", async () => {
  const { host, vorel, change } = await open("Strings");
  await vorel.addAudioPrompt();
  const audio = host.session?.prompts[1] ?? {};
  Object.assign(audio, { status: "processing" });
  await pass(50);
  // Refused as a roster edit, while the weight on the next line goes through.
  change("strings", { text: "Refused" });
  change("strings", { weight: 0 });
  await pass(75);
  expect([host.roster?.[0], host.session?.weights.strings]).toEqual(["Strings", 0]);
  expect(vorel.describe().error).toMatch(/^Wait for the audio prompt/);

  Object.assign(host.session?.prompts[1] ?? {}, { status: "ready" });
  await pass(50);
  expect(vorel.describe()).toMatchObject({ error: null, rosterLocked: false });
});

it("doesn't play before the sound that is shown has been taken", async () => {
  const { host, vorel } = await open("Strings");
  host.refuse("PATCH session", { times: 1 });
  vorel.updateSettings({ volumeDb: -40 });
  // Flushes the volume first. The refusal keeps the transport paused, and the second click sends
  // the same volume again before it plays.
  await vorel.toggleTransport();
  expect(host.session?.transport).toBe("paused");
  await vorel.toggleTransport();
  expect(host.session).toMatchObject({ transport: "playing", controls: { volumeDb: -40 } });
});

it("drops audio at a switch, and returns to the previous model if the new one won't play", async () => {
  const { host, vorel } = await open("Strings");
  await vorel.addAudioPrompt();
  await vorel.toggleTransport();
  // Refuses just one play, that of the new model, so the previous model can play again after the
  // return. The audio prompt went with the session that was stopped for the switch.
  host.refuse("POST play", { times: 1 });
  await vorel.selectModel(BASE);
  expect(host.session).toMatchObject({ modelId: SMALL, transport: "playing" });
  expect([host.roster, vorel.surface.nodes.map(nodeName)]).toEqual([["Strings"], ["Strings"]]);
});

it("stores the model of a session that it adopts, and reads that model's banks", async () => {
  const { host, vorel } = await open("Strings");
  vorel.unmount();
  // Changes the model behind the controller's back, so the next controller finds a session that
  // differs from the stored settings.
  Object.assign(host.session ?? {}, { modelId: BASE });
  await host.open(VorelController);
  const routes = host.requests.map(({ route }) => route);
  expect(host.settings.vorel.selectedModelId).toBe(BASE);
  // Opening reads the banks once before the model is stored, so only the last read tells whether
  // they were read again afterwards.
  expect(routes.lastIndexOf("GET banks")).toBeGreaterThan(routes.indexOf("PATCH settings"));
});

it("saves one bank, and doesn't call a load done that wasn't confirmed", async () => {
  const { vorel } = await open("Strings");
  await vorel.saveBank(1);
  expect(vorel.describe().banks.map(({ occupied }) => occupied)).toEqual([false, true, false]);
  await vorel.loadBank(1);
  // The host's answer to the load lacks the action "loaded", which the controller takes for a
  // failure.
  expect(vorel.describe().error).toBe("Vorel did not confirm the bank restore");
});

it("is busy, in the host's words, while jobs hold the engine", async () => {
  const host = new FakeLiveHost();
  host.refuse("POST live", { code: "live_inference_busy" });
  const vorel = await host.open(VorelController);
  expect(vorel.describe()).toMatchObject({ phase: "busy", error: "No POST live." });
});

it("stores an open edit at the close, and replaces a failed session if the window stays", async () => {
  const { host, vorel } = await open("Strings");
  await vorel.addAudioPrompt();
  await vorel.toggleTransport();
  vorel.setActiveTextDraft({ nodeId: "strings", text: " Cellos " });
  await host.askToClose();
  // The draft was never committed by the view. The close trims and stores it, and the audio prompt
  // isn't stored.
  expect(host.surface.prompts).toMatchObject([{ promptText: "Cellos" }]);

  // The old session can't be used again, so a second one starts. It plays because the first one
  // did, and the message tells why the audio is missing.
  Object.assign(host.session ?? {}, { status: "failed" });
  await host.abortClose();
  expect(host.session).toMatchObject({ id: "session-2", transport: "playing" });
  expect([host.roster, vorel.describe().error]).toEqual([
    ["Cellos"],
    "The previous session ended, so its session-only audio prompts were removed.",
  ]);
});
