/*
 * Turns requests to change a live session into plans that the engine carries out. A plan names the
 * helper's operation, its payload, the change to the session record and the wording for the log.
 * Most methods first parse what the input alone can settle, then hand the engine a function that
 * receives the session and compares instrument, model, revisions or loaded prompts with it. Two
 * private methods wrap the plans of the blend instruments and of Vorel's stored state, and the
 * functions below the class hold the shared checks and builders.
 */
import { isAbsolute } from "node:path";
import type { FileIdentity } from "../../../shared/file-identity";
import { INSTRUMENT_WINDOW_TITLES } from "../../../shared/instruments";
import type { HelperOperation } from "../../../shared/instruments/helper-contract";
import type { LiveModelId, LiveTransport } from "../../../shared/instruments/live-controls";
import type { LivePrompt, RosterChange } from "../../../shared/instruments/live-requests";
import type {
  BlendInstrumentId,
  BlendLiveSession,
  JamLiveSession,
  LivePromptStatus,
  LiveSession,
} from "../../../shared/instruments/live-session";
import type { LiveEngine, LiveMutation } from "./live-engine";
import { invalidLiveRequest, MagentaLiveError } from "./live-errors";
import {
  magentaModelId,
  parseColliderPromptId,
  parseColliderWeights,
  parseControlsOf,
  parseMagentaAudioPromptFileIdentity,
  parseMagentaLiveMode,
  parseMagentaMidiSourceId,
  parseMagentaNoteSnapshot,
  parseMagentaPrompt,
  parseMultiPrompts,
  parseRevisions,
  parseRosterChange,
  parseVorelBankIndex,
  parseVorelMixMode,
  type RequestFields,
} from "./live-validation";
import {
  helperControls,
  helperRoster,
  helperWeights,
  jamPromptState,
  sessionRoster,
} from "./session-record";

/** A file that the helper is to open, as the host last saw it. */
export interface HelperFile {
  absolutePath: string;
  /**
   * Spread beside the path by filePayload, so the helper receives both in one payload.
   */
  identity: FileIdentity;
}

const INVALID_AUDIO_PROMPT = "Audio prompt selection is invalid";
const INVALID_BANK_PATH = "Vorel bank path is invalid";

/**
 * Every change to the running session: one request to the helper each. What needs no session is
 * checked at the call, the rest when the operation has its turn.
 */
export class LiveOperations {
  readonly #apply: LiveEngine["applyLiveMutation"];

  constructor(engine: LiveEngine) {
    // The function is taken off the engine and later called with this object as its receiver, so
    // it must be bound to the engine, as an arrow-function field is.
    this.#apply = engine.applyLiveMutation;
  }

  updateLiveInference(sessionId: string, input: RequestFields) {
    // All parsing waits for the session here, because its instrument decides which fields are
    // allowed and its current controls fill in those left out.
    return this.#apply(sessionId, (session) => planUpdate(session, input));
  }

  /**
   * The plan ignores the session, since a transport suits each instrument.
   */
  setLiveInferenceTransport(sessionId: string, transport: LiveTransport) {
    return this.#apply(sessionId, () => ({
      op: "set_transport",
      payload: { transport },
      change: { transport },
      logScopes: scopes("transport"),
    }));
  }

  /**
   * Being async, it reports a malformed snapshot as a rejected promise and not as a synchronous
   * throw. The other async methods here do the same.
   */
  async setLiveInferenceNotes(sessionId: string, input: unknown) {
    const snapshot = parseMagentaNoteSnapshot(input);
    const plan = (): LiveMutation => ({
      op: "set_notes",
      payload: snapshot,
      change: { activeNotes: snapshot.notes },
      logScopes: scopes("notes"),
    });
    // The sequence goes to the engine beside the plan and is not compared here. The helper gets
    // the whole snapshot, the record just the notes.
    return this.#apply(sessionId, plan, snapshot.sequence);
  }

  async setLiveInferenceMidiSource(sessionId: string, sourceId: unknown) {
    const midiSourceId = parseMagentaMidiSourceId(sourceId);
    return this.#apply(sessionId, () => ({
      op: "set_midi_source",
      payload: { midiSourceId },
      change: { selectedMidiSourceId: midiSourceId },
      logScopes: scopes("MIDI source"),
    }));
  }

  resetLiveInference(sessionId: string) {
    // Needs neither payload nor change: the plan asks for nothing in the session record to be
    // altered.
    return this.#apply(sessionId, () => ({
      op: "reset",
      survivesSilence: true,
      logScopes: scopes("reset"),
    }));
  }

  async setLiveInferenceAudioPrompt(sessionId: string, file: HelperFile) {
    // The file is checked before the operation waits for its turn. Whether the session is a jam
    // can be told only inside the plan.
    const payload = filePayload(file, INVALID_AUDIO_PROMPT);
    return this.#apply(sessionId, (session) => {
      assertJam(session);
      return {
        op: "set_audio_prompt",
        payload,
        responseMode: "prompt-operation",
        logScopes: scopes("audio prompt"),
        sensitivePath: payload.path,
      };
    });
  }

  clearLiveInferenceAudioPrompt(sessionId: string) {
    return this.#apply(sessionId, (session) => {
      assertJam(session);
      // The jam goes back to a text prompt under the next revision, and it is "ready" at once,
      // whereas a new text prompt starts as "processing".
      const change = nextTextPrompt(session, "ready");
      return { op: "clear_audio_prompt", change, logScopes: scopes("audio prompt clear") };
    });
  }

  async setLiveInferenceMultiPrompts(
    id: BlendInstrumentId,
    sessionId: string,
    input: RequestFields,
  ) {
    assertNamedInstrument(id, input);
    // Parsed outside the plan, since a roster and its weights can be checked against each other
    // without the session.
    const roster = parseRosterChange(
      input,
      parseMultiPrompts(input.prompts, id, { allowAudio: true }),
    );
    return this.#applyToBlend(id, sessionId, ["prompt roster request", "prompt"], (session) => {
      assertNewerRevisions(session, roster);
      // Audio entries may stay, move or be dropped through this route, but not introduced: each
      // must already be an audio entry of the session, because no file comes with this request.
      assertLoaded(
        session,
        roster.prompts,
        "audio prompts must be added through the audio-prompt endpoint",
      );
      return rosterMutation("set_prompts", roster);
    });
  }

  async setLiveInferenceMultiBlendWeights(
    id: BlendInstrumentId,
    sessionId: string,
    input: RequestFields,
  ) {
    assertNamedInstrument(id, input);
    const { promptRevision, blendRevision } = parseRevisions(input);
    return this.#applyToBlend(id, sessionId, ["blend request", "blend"], (session) => {
      // Must be equal, not newer, because weights are keyed by the prompts of one particular
      // roster. Only the blend revision has to advance.
      if (promptRevision !== session.promptRevision) {
        throw conflict(
          session,
          "prompt_revision_mismatch",
          "weights do not match the active prompt revision",
        );
      }
      assertNewerBlend(session, blendRevision);
      // Sorts a copy, so the session's own list keeps its order. The weights then come out in slot
      // order.
      const inSlotOrder = session.prompts.toSorted((a, b) => a.slot - b.slot);
      // Has to wait for the turn: the keys must match the roster that is active at that moment.
      const weights = parseColliderWeights(input.weights, inSlotOrder);
      return {
        op: "set_blend_weights",
        payload: { promptRevision, blendRevision, weights: helperWeights(weights) },
        change: { promptRevision, blendRevision, weights },
      };
    });
  }

  async setLiveInferenceMultiAudioPrompt(
    id: BlendInstrumentId,
    sessionId: string,
    file: HelperFile,
    input: RequestFields,
  ) {
    const source = filePayload(file, INVALID_AUDIO_PROMPT);
    const { promptId, prompts } = parseAudioChange(id, input, { allowAudio: true });
    // The file would otherwise have no entry to belong to. An entry with the same ID but of kind
    // "text" does not count.
    if (!hasAudioEntry(prompts, promptId)) {
      throw invalidLiveRequest(
        `${INSTRUMENT_WINDOW_TITLES[id]} audio prompt ID must match an audio roster entry`,
      );
    }
    const roster = parseRosterChange(input, prompts);
    return this.#applyToBlend(id, sessionId, ["audio prompt request", "audio"], (session) => {
      assertNewerRevisions(session, roster);
      // The entry being loaded is exempt, as it cannot be in the session yet. With A loaded and C
      // named by promptId, a roster of A and C passes, but one of A, B and C is refused because B
      // has no file here.
      const others = prompts.filter((prompt) => prompt.id !== promptId);
      assertLoaded(session, others, "audio prompts must be loaded one at a time");
      return {
        ...rosterMutation("set_audio_prompt", roster, { ...source, promptId }),
        sensitivePath: source.path,
      };
    });
  }

  async clearLiveInferenceMultiAudioPrompt(
    id: BlendInstrumentId,
    sessionId: string,
    input: RequestFields,
  ) {
    // Collider has one audio entry at most, so none can be left.
    const { promptId, prompts } = parseAudioChange(id, input, { allowAudio: id === "vorel" });
    const roster = parseRosterChange(input, prompts);
    return this.#applyToBlend(id, sessionId, ["audio clear", "audio clear"], (session) => {
      // Comes before the revisions, the reverse of the two methods above, so a prompt that is
      // already gone is reported as not loaded even if the revisions are stale too.
      assertLoaded(session, [{ id: promptId, kind: "audio" }], "audio prompt is no longer active");
      assertNewerRevisions(session, roster);
      return rosterMutation("clear_audio_prompt", roster, { promptId });
    });
  }

  async saveLiveInferenceVorelBank(
    sessionId: string,
    modelId: LiveModelId,
    bankIndex: number,
    path: string,
  ) {
    // Saving takes a bare path with no file identity, unlike loading, where the file must already
    // have been seen by the host.
    if (!isAbsolute(path)) throw invalidLiveRequest(INVALID_BANK_PATH);
    const payload = { bankIndex: parseVorelBankIndex(bankIndex), path };
    return this.#applyToVorelState(sessionId, modelId, "save_bank", "Vorel bank save", payload);
  }

  async loadLiveInferenceVorelBank(
    sessionId: string,
    modelId: LiveModelId,
    bankIndex: number,
    file: HelperFile,
  ) {
    const payload = {
      bankIndex: parseVorelBankIndex(bankIndex),
      ...filePayload(file, INVALID_BANK_PATH),
    };
    return this.#applyToVorelState(sessionId, modelId, "load_bank", "Vorel bank load", payload);
  }

  /**
   * There is no input to check beforehand except the model, which the plan compares in its turn.
   */
  factoryResetLiveInferenceVorel(sessionId: string, modelId: LiveModelId) {
    return this.#applyToVorelState(sessionId, modelId, "factory_reset", "Vorel factory reset");
  }

  async prefillLiveInferenceVorel(sessionId: string, modelId: LiveModelId, file: HelperFile) {
    const payload = filePayload(file, "Vorel prefill selection is invalid");
    return this.#applyToVorelState(sessionId, modelId, "prefill", "Vorel audio prefill", payload);
  }

  /**
   * Runs a plan once the session is known to belong to the given instrument. The two words build
   * the log lines: "blend request" and "blend" become "... blend request failed" and "... blend
   * teardown failed" after the instrument's title. The plan is spread last, so it could override
   * the response mode or survivesSilence, but its type keeps it from setting logScopes.
   */
  #applyToBlend(
    id: BlendInstrumentId,
    sessionId: string,
    [request, teardown]: [string, string],
    plan: (session: BlendLiveSession) => Omit<LiveMutation, "logScopes">,
  ) {
    const title = INSTRUMENT_WINDOW_TITLES[id];
    return this.#apply(sessionId, (session) => ({
      responseMode: `${id}-operation`,
      survivesSilence: true,
      logScopes: [`${title} ${request} failed`, `${title} ${teardown} teardown failed`],
      ...plan(requireInstrument(session, id)),
    }));
  }

  #applyToVorelState(
    sessionId: string,
    modelId: LiveModelId,
    op: HelperOperation,
    scope: string,
    payload?: { path: string },
  ) {
    return this.#apply(sessionId, (session) => {
      // The instrument is tested first, then the given model ID is validated, then both models are
      // compared. A bad ID is thus a 400, a valid but different one a 409.
      if (requireInstrument(session, "vorel").modelId !== magentaModelId(modelId)) {
        throw new MagentaLiveError(
          409,
          "model_mismatch",
          "The Vorel bank does not match the active model",
        );
      }
      // A factory reset has no payload, which leaves both payload and sensitivePath undefined.
      return { op, payload, logScopes: scopes(scope), sensitivePath: payload?.path };
    });
  }
}

/**
 * Refuses fields that do not suit the instrument before it parses any value, so a Jam request with
 * mixMode gets that refusal even if its prompt is malformed too.
 */
function planUpdate(session: LiveSession, input: RequestFields): LiveMutation {
  const { instrumentId } = session;
  const title = INSTRUMENT_WINDOW_TITLES[instrumentId];
  // Undefined counts as left out, but null counts as given and goes on to the parser.
  const gives = (...fields: string[]) => fields.some((field) => input[field] !== undefined);
  const unsupported = (message: string) =>
    new MagentaLiveError(400, "unsupported_instrument_operation", message);

  if (!gives("prompt", "controls", "mode", "mixMode")) {
    throw invalidLiveRequest("PATCH requires prompt, controls, mode, or mixMode");
  }
  // Jam takes all but mixMode, Vorel all but prompt, and Collider controls alone.
  if (instrumentId === "jam") {
    if (gives("mixMode")) throw unsupported("Jam does not support a prompt mix mode");
  } else if (gives("prompt") || (instrumentId === "collider" && gives("mode", "mixMode"))) {
    throw unsupported(`${title} prompt changes must use the prompt-roster endpoint`);
  }

  // Spreading false adds nothing, so a field left out of the request is absent from payload and
  // change and not present as undefined.
  const given = {
    ...(gives("prompt") && { prompt: parseMagentaPrompt(input.prompt) }),
    ...(gives("controls") && { controls: parseControlsOf(session, input.controls) }),
    ...(gives("mode") && { mode: parseMagentaLiveMode(input.mode) }),
    ...(gives("mixMode") && { mixMode: parseVorelMixMode(input.mixMode) }),
  };
  // Kept in a const so that TypeScript narrows the session where nextTextPrompt needs a
  // JamLiveSession.
  const isJam = session.instrumentId === "jam";
  // Helper and record get the same fields, but the helper's controls are converted first. In a jam
  // a new prompt also moves the prompt state to its next revision; a change of controls or mode
  // alone does not.
  return {
    op: "update",
    payload: { ...given, ...(given.controls && { controls: helperControls(given.controls) }) },
    change: { ...given, ...(isJam && given.prompt && nextTextPrompt(session, "processing")) },
    survivesSilence: true,
    logScopes: isJam
      ? scopes("update")
      : [`${title} controls update failed`, `${title} controls teardown failed`],
  };
}

/**
 * Counts on from the revision in the session's telemetry, so it has to run inside the plan:
 * revision 4 there gives 5 here.
 */
function nextTextPrompt({ promptTelemetry }: JamLiveSession, status: LivePromptStatus) {
  return jamPromptState({ kind: "text", status, revision: promptTelemetry.revision + 1 });
}

/**
 * Gives the roster in two shapes, one for the helper and one for the record, where it starts as
 * "processing". Leading fields come first, so a roster field of the same name would win.
 */
function rosterMutation(op: HelperOperation, roster: RosterChange, leadingFields?: object) {
  return {
    op,
    payload: { ...leadingFields, ...helperRoster(roster) },
    change: sessionRoster(roster, "processing"),
  };
}

/**
 * The ID is lower-cased by the same parser as the roster's IDs, which lets callers compare them
 * with ===.
 */
function parseAudioChange(
  id: BlendInstrumentId,
  input: RequestFields,
  options: { allowAudio: boolean },
) {
  const promptId = parseColliderPromptId(input.promptId);
  // Only for the order of the refusals: the revisions come before the roster here.
  parseRevisions(input);
  return { promptId, prompts: parseMultiPrompts(input.prompts, id, options) };
}

function filePayload({ absolutePath, identity }: HelperFile, refusal: string) {
  if (!isAbsolute(absolutePath)) throw invalidLiveRequest(refusal);
  return { path: absolutePath, ...parseMagentaAudioPromptFileIdentity(identity) };
}

function assertNamedInstrument(id: BlendInstrumentId, input: RequestFields) {
  if (input.instrumentId !== id) throw invalidLiveRequest(`instrumentId must be "${id}"`);
}

/**
 * The assertion signature lets the plan use the session as a jam afterwards.
 */
function assertJam(session: LiveSession): asserts session is JamLiveSession {
  if (session.instrumentId === "jam") return;
  throw new MagentaLiveError(
    409,
    "unsupported_instrument_operation",
    "Use the Collider audio-prompt operation for this session",
  );
}

function requireInstrument(session: LiveSession, id: BlendInstrumentId): BlendLiveSession {
  if (session.instrumentId === id) return session;
  throw new MagentaLiveError(
    409,
    "unsupported_instrument_operation",
    `The active live session is not ${INSTRUMENT_WINDOW_TITLES[id]}`,
  );
}

/**
 * Both revisions must be strictly greater, though gaps are allowed. With 3 and 7 active, 3 and 8
 * is a stale prompt revision, 4 and 7 a stale blend revision, and 4 and 8 passes.
 */
function assertNewerRevisions(session: BlendLiveSession, roster: RosterChange) {
  if (roster.promptRevision <= session.promptRevision) {
    throw conflict(session, "stale_prompt_revision", "prompt revision is stale");
  }
  assertNewerBlend(session, roster.blendRevision);
}

function assertNewerBlend(session: BlendLiveSession, blendRevision: number) {
  if (blendRevision <= session.blendRevision)
    throw conflict(session, "stale_blend_revision", "blend revision is stale");
}

/**
 * Text entries are skipped, since they bring their content with them.
 */
function assertLoaded(session: BlendLiveSession, prompts: LivePrompt[], refusal: string) {
  if (prompts.some(({ id, kind }) => kind === "audio" && !hasAudioEntry(session.prompts, id))) {
    throw conflict(session, "audio_prompt_not_loaded", refusal);
  }
}

function hasAudioEntry(prompts: Pick<LivePrompt, "id" | "kind">[], promptId: string) {
  return prompts.some(({ id, kind }) => id === promptId && kind === "audio");
}

/**
 * The instrument's title opens the sentence, as in "Vorel blend revision is stale".
 */
function conflict({ instrumentId }: BlendLiveSession, code: string, rule: string) {
  return new MagentaLiveError(409, code, `${INSTRUMENT_WINDOW_TITLES[instrumentId]} ${rule}`);
}

/**
 * The order is fixed: first the line for the failed request, then the one for the failed teardown.
 */
function scopes(scope: string): LiveMutation["logScopes"] {
  return [`${scope} request failed`, `${scope} teardown failed`];
}
