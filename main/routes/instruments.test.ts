/*
 * Drives the instruments router over HTTP against a test database, and checks what it stores,
 * returns and refuses. Most tests write through one route and read the result back through another
 * call, so they cover storage as well as the answer. Two look past the routes: one reads a
 * creation time from the table, the other calls the Collider reset with a fixed number source. The
 * server in `api` is replaced before each test.
 */
import { beforeEach, expect, it } from "vitest";
import {
  COLLIDER_DEFAULT_SETTINGS,
  JAM_DEFAULT_SETTINGS,
  VOREL_DEFAULT_SETTINGS,
} from "../../shared/instruments/instrument-settings";
import { getDb } from "../db/database";
import { vorelPromptNodes } from "../db/tables/instruments";
import { useTestDatabase } from "../db/testing/test-database";
import { LiveEngine } from "../inference/live/live-engine";
import { A, B } from "../inference/live/testing/requests";
import { resetColliderSurface } from "../instruments/collider-settings";
import { createInstrumentsRouter } from "./instruments";
import { serveRouter, type TestApi } from "./testing/serve-router";

let api: TestApi;
useTestDatabase();
beforeEach(async () => {
  api = await serveRouter("/api/instruments", createInstrumentsRouter(new LiveEngine()));
});

/**
 * `change` is spread last, so it can replace a field or add one. As it stands the node suits
 * Collider; Vorel also demands a `weight`, which its tests add.
 */
const node = (id: string, order: number, change = {}) => ({
  id,
  order,
  promptText: "Koto",
  x: 0,
  y: 1,
  colorIndex: 7,
  ...change,
});
/**
 * The listener stands away from the 0.5, 0.5 that a reset gives, so a reset can't pass unnoticed.
 */
const surface = (...prompts: object[]) => ({ listener: { x: 0.1, y: 0.9 }, prompts });

// Each row holds the instrument, its defaults and a valid change. Some values sit on a limit: 27
// is the last preset index in solo mode and 8192 the largest buffer. Jam's text also shows that a
// line break is accepted there.
it.each([
  [
    "jam",
    JAM_DEFAULT_SETTINGS,
    { promptStrength: 3, promptText: "Lo\nfi", mode: "solo", presetIndex: 27 },
  ],
  ["collider", COLLIDER_DEFAULT_SETTINGS, { physicsSpeed: 0.5, bufferFrames: 8192 }],
  [
    "vorel",
    VOREL_DEFAULT_SETTINGS,
    { promptStrength: 3, midiGateEnabled: true, mixMode: "surface" },
  ],
])(
  "starts %s as its page does, keeps a change, and forgets a MIDI source with its mode",
  async (id, defaults, change) => {
    const path = `/${id}/settings`;
    // Read before anything is written, so the defaults must come without a stored row.
    expect((await api.get(path)).body.settings).toEqual(defaults);
    // Both fields go in one patch, because a source id is accepted only together with the midi
    // mode.
    const midi = { midiInputMode: "midi", selectedMidiSourceId: "-5" };
    expect((await api.patch(path, { ...change, ...midi })).body).toEqual({
      settings: { ...defaults, ...change, ...midi },
    });
    // The patch doesn't name the source, yet the id must fall back to its default, while the other
    // changes stay.
    await api.patch(path, { midiInputMode: "off" });
    expect((await api.get(path)).body.settings).toEqual({
      ...defaults,
      ...change,
      midiInputMode: "off",
    });
  },
);

it("keeps one override for each preset slot, Jam's before Solo's", async () => {
  // Solo's override is written first, so finding Jam's first below proves sorting, not the order
  // of insertion.
  await api.put("/jam/presets/solo/0", { promptText: "Oboe" });
  await api.put("/jam/presets/jam/38", { promptText: "First" });
  const presetOverride = { mode: "jam", slot: 38, promptText: "Second" };
  // A second write to slot 38 replaces the first and trims the text. The list read next must hold
  // one entry for that slot.
  expect((await api.put("/jam/presets/jam/38", { promptText: " Second " })).body).toEqual({
    presetOverride,
  });
  expect((await api.get("/jam/settings")).body.presetOverrides).toEqual([
    presetOverride,
    { mode: "solo", slot: 0, promptText: "Oboe" },
  ]);
  // The calls run one after the other: the first removes the override, the second finds none and
  // answers false instead of failing.
  const remove = async () => (await api.delete("/jam/presets/solo/0")).body.deleted;
  expect([await remove(), await remove()]).toEqual([true, false]);
});

it("replaces a surface as a whole, in order, and remembers since when a node is there", async () => {
  const [first, second] = [node(A, 0, { weight: 0.25 }), node(B, 1, { weight: 1 })];
  // The creation time is read from the table, since the surface that the route returns doesn't
  // carry it.
  const created = async () =>
    (await getDb().select().from(vorelPromptNodes)).find(({ id }) => id === B)?.createdAt;
  // Sent in reverse and with an upper-case id; it must come back sorted by `order`, with the id in
  // its usual case.
  await api.put("/vorel/surface", surface({ ...second, id: B.toUpperCase() }, first));
  expect((await api.get("/vorel/surface")).body).toEqual({ surface: surface(first, second) });

  const since = await created();
  // Drops the first node and moves the second from order 1 to 0. The time must survive, so a
  // replacement has to recognise a node by its id.
  await api.put("/vorel/surface", surface({ ...second, order: 0 }));
  expect(await created()).toEqual(since);
  // Vorel takes an empty surface, where Collider demands at least one prompt.
  await api.put("/vorel/surface", surface());
  expect((await api.get("/vorel/surface")).body).toEqual({ surface: surface() });
});

it("resets Collider's surface and motion, and leaves its sound", async () => {
  // Speed and collisions count as motion and must go back to their defaults; the volume is sound
  // and must stay at -6.
  await api.patch("/collider/settings", {
    physicsSpeed: 0.4,
    collisionsEnabled: false,
    volumeDb: -6,
  });
  await api.put("/collider/surface", surface(node(A, 0)));
  const { body } = await api.post("/collider/surface/reset", {});
  // Matching against an array also fixes its length, so the single node stored above must have
  // given way to exactly three.
  expect(body.surface).toMatchObject({
    listener: { x: 0.5, y: 0.5 },
    prompts: [{ y: 0.2 }, { x: 0.76 }, { colorIndex: 2 }],
  });
  expect((await api.get("/collider/surface")).body).toEqual(body);
  expect((await api.get("/collider/settings")).body.settings).toEqual({
    ...COLLIDER_DEFAULT_SETTINGS,
    volumeDb: -6,
  });

  // The route calls this without an argument. A function that always returns 0 makes the choice of
  // texts predictable, so they can be named here.
  const { prompts } = await resetColliderSurface(() => 0);
  expect(prompts.map(({ promptText }) => promptText)).toEqual([
    "Jazz Piano Trio",
    "Electro Synthpop",
    "Chiptune",
  ]);
});

it("refuses what breaks a rule, and writes nothing of it", async () => {
  // 30 is valid in jam mode but above solo's limit of 27. The case below that sends only `mode:
  // "solo"` must therefore fail against the stored index.
  await api.patch("/jam/settings", { presetIndex: 30 });
  const paths = ["/jam/settings", "/vorel/settings", "/collider/surface"];
  const stored = () => Promise.all(paths.map((path) => api.get(path)));
  const before = await stored();
  // Where a request breaks several rules, the expected text pins which check speaks first.
  // `toString` exists on every plain object, so a careless lookup would take it for a known
  // setting. 1024 is outside the buffer range, while 3000 is inside it but not one of the three
  // sizes. 501 emoji make 1002 UTF-16 units, more than the 1000 allowed. Slots written as 05 or 01
  // are refused, and ids that differ only in case count as duplicates.
  const cases = [
    ["patch", "/jam/settings", undefined, "settings must be an object"],
    ["patch", "/jam/settings", {}, "PATCH requires at least one Jam setting"],
    ["patch", "/jam/settings", { topK: 0, toString: 1 }, "Unknown Jam setting: toString"],
    [
      "patch",
      "/jam/settings",
      { mode: "solo" },
      "presetIndex must be an integer between 0 and 27 for solo mode",
    ],
    [
      "patch",
      "/jam/settings",
      { bufferFrames: 1024 },
      "bufferFrames must be an integer between 2048 and 8192",
    ],
    ["patch", "/jam/settings", { bufferFrames: 3000 }, "bufferFrames must be 2048, 4096, or 8192"],
    [
      "patch",
      "/jam/settings",
      { promptText: "a\0b" },
      "promptText must not contain control characters",
    ],
    [
      "put",
      "/jam/presets/jam/1",
      { promptText: "🎷".repeat(501) },
      "promptText must contain between 1 and 1000 characters",
    ],
    [
      "put",
      "/jam/presets/jam/05",
      { promptText: "a" },
      "slot must be an integer between 0 and 38 for jam mode",
    ],
    [
      "delete",
      "/jam/presets/duo/2",
      { a: 1 },
      "Preset override delete request must not contain fields",
    ],
    [
      "patch",
      "/collider/settings",
      { midiInputMode: "computer" },
      'midiInputMode must be "midi" or "off"',
    ],
    [
      "patch",
      "/vorel/settings",
      { topK: 3, midiInputMode: "off", selectedMidiSourceId: "42" },
      "selectedMidiSourceId requires midiInputMode to be midi",
    ],
    [
      "put",
      "/collider/surface",
      surface(),
      "surface.prompts must contain between 1 and 6 text prompts",
    ],
    [
      "put",
      "/collider/surface",
      surface(node(A, 0), node(B, 2)),
      "surface prompt orders must be contiguous from 0",
    ],
    [
      "put",
      "/collider/surface",
      surface(node(A, 0), node(A.toUpperCase(), 0)),
      `Duplicate prompt id: ${A}`,
    ],
    [
      "put",
      "/collider/surface",
      surface(node(A, 0, { promptText: "a\n" })),
      "prompts[0].promptText must not contain control characters",
    ],
    [
      "put",
      "/vorel/surface",
      surface(node(A, 0)),
      "prompts[0] must contain only colorIndex, id, order, promptText, weight, x, y",
    ],
    [
      "put",
      "/vorel/surface",
      { listener: { x: 2, y: 0 }, prompts: [] },
      "surface.listener.x must be a finite number between 0 and 1",
    ],
    ["post", "/vorel/banks/0/save", {}, "Vorel bank save request must contain only sessionId"],
    ["post", "/vorel/banks/3/load", { sessionId: "x" }, "sessionId must be an RFC UUID"],
    ["post", "/vorel/banks/01/load", { sessionId: A }, "bank slot must be 0, 1, or 2"],
    ["post", "/vorel/prefill", { sessionId: A, selectionToken: "x" }, "selectionToken is invalid"],
  ] as const;
  for (const [method, path, body, error] of cases) {
    expect(await api[method](path, body)).toEqual({
      status: 400,
      body: { error, code: "validation" },
    });
  }
  // Compared once after all cases, so a partial write by one of them to these three resources
  // would show here.
  expect(await stored()).toEqual(before);
});
