/*
 * Feeds the parsers one sound result with a single change at a time and expects the refusal that
 * belongs to it. The first table goes through a status, the rest through the answers to blend
 * operations. The messages also pin down the order of the checks, since the first fault found is
 * the one reported.
 */
import { expect, it } from "vitest";
import { parseHelperSession, parseStatusResult } from "./helper-results";
import { jamStatus } from "./testing/helper-answers";
import { A, B } from "./testing/requests";

const keys = { id: "5", name: "Keys", connected: true };

// The second case has a superfluous field too, yet the failed session is reported: in a status the
// state is judged before the keys.
it.each([
  [{ mixMode: "list" }, "invalid session fields"],
  [{ status: "failed", mixMode: "list" }, "reported a failed session"],
  [{ metrics: null }, "invalid metrics"],
  [{ sampleRate: 44_100 }, "invalid sampleRate"],
  [{ activeNotes: [60, 60] }, "invalid activeNotes"],
  [{ audioLevels: { left: 0, right: 1.1 } }, "invalid right audio level"],
  [{ midiSources: [keys, keys] }, "duplicate MIDI sources"],
  [{ midiSources: [{ ...keys, id: "05" }] }, "invalid MIDI source"],
  [
    { prompt: { kind: "audio", status: "ready", revision: 1, label: "/home/a.wav" } },
    "invalid prompt label",
  ],
])("refuses a status with %j", (change, message) => {
  expect(() => parseStatusResult({ session: jamStatus(change) })).toThrow(message);
});

const entry = (id: string, kind: string, slot: number) => ({ id, kind, slot, status: "ready" });
/**
 * The ids differ in case between prompts and weights on purpose, one in each list.
 */
const roster = {
  sessionId: "session",
  status: "running",
  promptRevision: 1,
  blendRevision: 1,
  prompts: [entry(A.toUpperCase(), "text", 0), entry(B, "audio", 1)],
  weights: [
    { id: A, weight: 0.2 },
    { id: B.toUpperCase(), weight: 0 },
  ],
};

it("takes a roster's ids in any case, and its weights as they are", () => {
  // The weights add up to 0.2 and aren't scaled to 1. A zero is kept as long as another weight is
  // positive.
  expect(parseHelperSession(roster, "vorel-operation")).toMatchObject({
    prompts: [{ id: A }, { id: B }],
    weights: { [A]: 0.2, [B]: 0 },
  });
});

// The unchanged roster suits Vorel but not Collider, because its audio prompt is in slot 1. In the
// last case the number of weights is right, but B has none.
it.each([
  ["collider", {}, "audio outside Collider slot 0"],
  ["vorel", { promptRevision: 0 }, "helper promptRevision must be a positive safe integer"],
  ["vorel", { prompts: [entry(A, "text", 0), entry(B, "text", 0)] }, "invalid Vorel prompt roster"],
  [
    "vorel",
    {
      weights: [
        { id: A, weight: 1 },
        { id: A, weight: 1 },
      ],
    },
    "mismatched Collider weights",
  ],
] as const)("refuses a roster of %s with %j", (id, change, message) => {
  expect(() => parseHelperSession({ ...roster, ...change }, `${id}-operation`)).toThrow(message);
});
