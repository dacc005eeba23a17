// The host's record of the session. It is replaced, never changed in place.
import type { HelperControls, HelperWeight } from "../../../shared/instruments/helper-contract";
import type { LiveControls, VorelLiveControls } from "../../../shared/instruments/live-controls";
import type { RosterChange } from "../../../shared/instruments/live-requests";
import type {
  LivePromptState,
  LivePromptStatus,
  LiveRoster,
  LiveSession,
  LiveWeights,
  PromptTelemetry,
} from "../../../shared/instruments/live-session";
import { helperFault } from "./helper-protocol";
import type { HelperSession } from "./helper-results";
import type { LiveStart } from "./live-validation";

/**
 * The clock is read once, so a new session has the same `startedAt` and `updatedAt`.
 */
export function newLiveSession(id: string, start: LiveStart): LiveSession {
  const now = new Date().toISOString();
  const common = {
    id,
    status: "running" as const,
    startedAt: now,
    updatedAt: now,
    activeNotes: [],
    midiSources: [],
    selectedMidiSourceId: null,
  };
  // A Jam session has a single prompt and no roster, so its start fields go in as they are, beside
  // a prompt state at revision 0.
  if (start.instrumentId === "jam") {
    return {
      ...common,
      ...start,
      ...jamPromptState({ kind: "text", status: "ready", revision: 0 }),
    };
  }
  // The roster is taken apart because a session holds its prompts, weights and revisions at the
  // top level, not under `roster`.
  const { roster, ...rest } = start;
  return { ...common, ...rest, ...sessionRoster(roster, "ready") };
}

/** What the helper reports wins, and the host's values fill what it leaves out. */
export function publicSessionWithHelperStatus(
  session: LiveSession,
  helper: HelperSession,
): LiveSession {
  // The fields named here are checked or reshaped below. Only `reported` is copied over as it
  // comes. An instrument that the helper leaves out defaults to the session's own and so passes
  // the check.
  const {
    sessionId,
    instrumentId = session.instrumentId,
    prompt,
    prompts,
    midiGateEnabled,
    ...reported
  } = helper;
  if (sessionId !== session.id) throw helperFault("session identity mismatch");
  if (instrumentId !== session.instrumentId) throw helperFault("instrument identity mismatch");

  // `status` stays: a helper that answers although its stop has failed doesn't run again for that.
  const merged = Object.assign({ ...session }, reported) as LiveSession;
  // Stamped after the merge, so the host's clock decides even if the helper reports a time.
  merged.updatedAt = new Date().toISOString();
  // Without a reported prompt nothing is spread, and the earlier prompt state stays.
  if (merged.instrumentId === "jam") return { ...merged, ...(prompt && jamPromptState(prompt)) };

  if (merged.instrumentId === "vorel" && midiGateEnabled !== undefined) {
    // `merged` is a shallow copy that still shares `controls` with the old session, so the gate
    // goes into a new object.
    merged.controls = { ...merged.controls, midiGateEnabled };
  }
  const known = merged.prompts;
  // A reported list replaces the whole one: prompts missing from it are dropped, and an empty list
  // leaves none. Only an absent list keeps the known prompts.
  merged.prompts =
    prompts?.map(({ id, kind, status, slot, label }) => {
      const state: LivePromptState = { id, kind, status, slot, revision: merged.promptRevision };
      // `helperRoster` sends no label for audio prompts, so the label is looked up by id among the
      // prompts the host already had.
      label ??= known.find((prompt) => prompt.id === id)?.label;
      if (label !== undefined) state.label = label;
      return state;
    }) ?? known;
  return merged;
}

export function jamPromptState(promptTelemetry: PromptTelemetry) {
  return { promptStatus: promptTelemetry.status, promptTelemetry };
}

/**
 * The slot is the position in the list, and all prompts share one revision: two prompts at
 * `promptRevision` 3 get slots 0 and 1, both with revision 3.
 */
export function sessionRoster(change: RosterChange, status: LivePromptStatus): LiveRoster {
  const prompts = change.prompts.map((prompt, slot) => {
    const label = prompt.kind === "text" ? prompt.text : prompt.label;
    const { id, kind } = prompt;
    return {
      id,
      kind,
      status,
      revision: change.promptRevision,
      slot,
      ...(label !== undefined && { label }),
    };
  });
  return { ...change, prompts };
}

export function helperStartPayload(
  sessionId: string,
  start: LiveStart,
  modelPaths: { modelPath: string; resourcesPath: string },
) {
  // The `undefined` default lets `roster` be destructured from a Jam start too, which has none. A
  // roster in `start` overrides it.
  const { instrumentId, modelId, transport, controls, roster, ...ownFields } = {
    roster: undefined,
    ...start,
  };
  return {
    sessionId,
    instrumentId,
    modelId,
    transport,
    ...modelPaths,
    ...ownFields,
    ...(roster && helperRoster(roster)),
    controls: helperControls(controls),
  };
}

export function helperControls(
  controls: LiveControls & Partial<VorelLiveControls>,
): HelperControls {
  // Picked field by field, so no other host control reaches the helper. Controls without a MIDI
  // gate send false.
  return {
    temperature: controls.temperature,
    topK: controls.topK,
    cfgMusicCoCa: controls.promptStrength,
    cfgNotes: controls.noteStrength,
    cfgDrums: controls.drumStrength,
    drumless: controls.drumless,
    volumeDb: controls.volumeDb,
    muted: controls.muted,
    bufferFrames: controls.bufferFrames,
    autoStrumEnabled: controls.autoStrumEnabled,
    midiGateEnabled: controls.midiGateEnabled ?? false,
  };
}

/** Audio labels stay with the host. */
export function helperRoster({ promptRevision, blendRevision, prompts, weights }: RosterChange) {
  return {
    promptRevision,
    blendRevision,
    prompts: prompts.map((prompt) =>
      prompt.kind === "text" ? prompt : { id: prompt.id, kind: prompt.kind },
    ),
    weights: helperWeights(weights),
  };
}

export function helperWeights(weights: LiveWeights): HelperWeight[] {
  // `{ a: 0.5, b: 0.25 }` becomes `[{ id: "a", weight: 0.5 }, { id: "b", weight: 0.25 }]`.
  return Object.entries(weights).map(([id, weight]) => ({ id, weight }));
}
