/*
 * Tests what the request parsers and the model lookup refuse, mostly by the message. The tables
 * lay one change over a base request, so a row shows just the field in question. A string given to
 * toThrow need only be contained in the message, which is why some expectations are shortened. No
 * engine or helper is started, but one test changes the shared mutation guard and has to undo it.
 */
import { expect, it, onTestFinished } from "vitest";
import { releaseModelMutation, reserveModelMutation } from "../../models/mutation-guard";
import { systemInfo } from "../../models/testing/builders";
import { resolveLiveModel } from "./live-models";
import {
  parseLiveStart,
  parseMagentaMidiSourceId,
  parseMagentaNoteSnapshot,
  parseMultiPrompts,
} from "./live-validation";
import {
  A,
  audioPrompt,
  B,
  COLLIDER_START,
  JAM_START,
  SMALL,
  textPrompt,
  VOREL_START,
} from "./testing/requests";

it.each([
  [
    JAM_START,
    { controls: { midiGateEnabled: true } },
    "Unknown live inference control: midiGateEnabled",
  ],
  [JAM_START, { controls: null }, "controls must be an object"],
  [JAM_START, { controls: { bufferFrames: "4096" } }, "bufferFrames must be 2048, 4096, or 8192"],
  [JAM_START, { controls: { topK: null } }, "topK must be an integer between 1 and 1024"],
  [JAM_START, { prompt: "Jazz\n" }, "prompt must not contain control characters"],
  [JAM_START, { prompt: "🎷".repeat(1001) }, "prompt must contain between 1 and 1000 characters"],
  [
    COLLIDER_START,
    { controls: { promptStrength: 9 } },
    "promptStrength must be a finite number between 0 and 5",
  ],
  [COLLIDER_START, { prompts: [audioPrompt(A)] }, 'Collider start prompts must use kind "text"'],
  [
    VOREL_START,
    { prompts: [textPrompt(A), textPrompt(A.toUpperCase())] },
    "Vorel prompt IDs must be unique",
  ],
  [VOREL_START, { weights: { [A]: 1 } }, "Collider weights must exactly match the prompt roster"],
  [VOREL_START, { weights: { [A]: 0, [B]: 0 } }, "Collider weights must have a positive sum"],
  [VOREL_START, { blendRevision: 0 }, "blendRevision must be a positive safe integer"],
  [VOREL_START, { controls: { midiGateEnabled: 1 } }, "midiGateEnabled must be a boolean"],
])("refuses start %#", (start, change, message) => {
  // The spread is shallow: a change to controls, prompts or weights replaces the whole field of
  // the base request.
  expect(() => parseLiveStart({ ...start, ...change })).toThrow(message);
});

it("allows Collider one sound beside its words, and Vorel any number", () => {
  // Returns a function, because toThrow has to make the call itself.
  const parse =
    (id: "collider" | "vorel", ...prompts: object[]) =>
    () =>
      parseMultiPrompts(prompts, id, { allowAudio: true });
  expect(parse("vorel", audioPrompt(A), audioPrompt(B))).not.toThrow();
  // Breaks two rules at once, as there is no text prompt either. The count of audio prompts is
  // checked first, so that message is the one expected.
  expect(parse("collider", audioPrompt(A), audioPrompt(B))).toThrow(
    "Collider supports one audio prompt",
  );
  expect(parse("collider", audioPrompt(A))).toThrow(
    "Collider must retain at least one text prompt",
  );
  expect(parse("vorel", { ...audioPrompt(A), label: "a/b" })).toThrow(
    "Vorel audio prompt label is invalid",
  );
});

it.each([
  { notes: [60, 60] },
  { notes: [128] },
  { sequence: Number.MAX_SAFE_INTEGER },
  { held: [] },
])("refuses a note snapshot with %j", (change) => {
  // The base snapshot, sequence 0 with no notes, lets each row break one rule. All of the possible
  // refusals contain "must", so the test does not tell them apart.
  expect(() => parseMagentaNoteSnapshot({ sequence: 0, notes: [], ...change })).toThrow("must");
});

it("takes a MIDI source id only in its one canonical form", () => {
  // The two numbers are the ends of the signed 32-bit range; 2147483648 below is one past it.
  for (const id of [null, "2147483647", "-2147483648"])
    expect(parseMagentaMidiSourceId(id)).toBe(id);
  for (const id of ["0", "-0", "007", "+5", "2147483648", "1e3", "", 5]) {
    // The second argument names the ID in a failure, since the loop shares one test.
    expect(() => parseMagentaMidiSourceId(id), String(id)).toThrow("canonical nonzero");
  }
});

it("names the Macs that a model needs", () => {
  // The machine is passed in, so the result does not depend on the Mac that runs the tests.
  expect(() => resolveLiveModel(SMALL, "jam", systemInfo({ isAppleSilicon: false }))).toThrow(
    "Magenta RealTime 2 requires an Apple Silicon Mac",
  );
  expect(() =>
    resolveLiveModel("magenta-realtime-2-base", "vorel", systemInfo({ chipFamily: null })),
  ).toThrow("Vorel Base requires an M2 Max");
});

it("plays no model whose files are being replaced", () => {
  reserveModelMutation(SMALL, true);
  // Registered right after the reservation, so the guard is released even when the expectation
  // fails.
  onTestFinished(() => releaseModelMutation(SMALL, true));
  // Needs no installed model, because the guard is asked before the installation.
  expect(() => resolveLiveModel(SMALL, "jam", systemInfo())).toThrow(
    "A model storage operation is in progress",
  );
});
