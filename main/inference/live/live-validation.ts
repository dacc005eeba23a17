// Nothing here knows the running session: revisions and sequences are compared by its operations.
import { FILE_IDENTITY_FIELDS, type FileIdentity } from "../../../shared/file-identity";
import { hasExactKeys, isIntegerBetween, isRecord, isRfcUuid } from "../../../shared/guards";
import {
  INSTRUMENT_IDS,
  INSTRUMENT_WINDOW_TITLES,
  type InstrumentId,
} from "../../../shared/instruments";
import {
  COLLIDER_FIXED_CONTROLS,
  DEFAULT_LIVE_CONTROLS,
  LIVE_TRANSPORTS,
  type LiveControls,
  type VorelLiveControls,
} from "../../../shared/instruments/live-controls";
import { isPromptLabel, MAX_LIVE_PROMPTS } from "../../../shared/instruments/live-prompts";
import type {
  LivePrompt,
  NoteSnapshot,
  RosterChange,
} from "../../../shared/instruments/live-requests";
import type { BlendInstrumentId, LiveWeights } from "../../../shared/instruments/live-session";
import { BANK_SLOTS } from "../../../shared/instruments/vorel-banks";
import { invalidLiveRequest } from "./live-errors";
import { type FieldCheck, liveFieldChecks } from "./live-fields";

/**
 * Values stay unknown, so the compiler demands a check before one can be used as a typed field.
 */
export type RequestFields = Record<string, unknown>;

/**
 * Makes each refusal by these checks a 400 with the code "validation".
 */
const check = liveFieldChecks(invalidLiveRequest);

/**
 * The mapped type demands a check for each control. The table also serves as the list of accepted
 * names, which is why Vorel's midiGateEnabled is missing and handled apart.
 */
const CONTROL_CHECKS: { [Name in keyof LiveControls]: FieldCheck<LiveControls[Name]> } = {
  temperature: check.temperature,
  topK: check.topK,
  promptStrength: check.promptStrength,
  noteStrength: check.noteStrength,
  drumStrength: check.drumStrength,
  drumless: check.requireBoolean,
  volumeDb: check.volumeDb,
  muted: check.requireBoolean,
  bufferFrames: check.bufferFrames,
  autoStrumEnabled: check.requireBoolean,
};

/**
 * 18446744073709551615, a bigint because a number cannot hold it exactly.
 */
const MAX_UINT64 = 2n ** 64n - 1n;

/**
 * Follows from the returns below: a union that instrumentId tells apart.
 */
export type LiveStart = ReturnType<typeof parseLiveStart>;

/**
 * The instrument is read first because it decides which other fields are read. Fields that it does
 * not use are ignored, not refused: a Collider start with a mode passes, and the mode is absent
 * from the result.
 */
export function parseLiveStart(input: RequestFields) {
  const instrumentId = check.memberOf(
    "instrumentId",
    input.instrumentId,
    INSTRUMENT_IDS,
    'must be "jam", "collider", or "vorel"',
  );
  const common = {
    modelId: magentaModelId(input.modelId),
    transport: check.memberOf(
      "transport",
      input.transport,
      LIVE_TRANSPORTS,
      'must be "playing" or "paused"',
    ),
  };
  if (instrumentId === "jam") {
    return {
      instrumentId,
      ...common,
      mode: parseMagentaLiveMode(input.mode),
      prompt: parseMagentaPrompt(input.prompt),
      controls: parseMagentaLiveControls(input.controls),
    };
  }

  // A start carries no file, so it accepts text prompts alone.
  const prompts = parseMultiPrompts(input.prompts, instrumentId, { allowAudio: false });
  if (instrumentId === "collider") {
    const roster = parseRosterChange(input, prompts);
    return { instrumentId, ...common, roster, controls: parseColliderLiveControls(input.controls) };
  }
  return {
    instrumentId,
    ...common,
    mode: parseMagentaLiveMode(input.mode),
    mixMode: parseVorelMixMode(input.mixMode),
    roster: parseRosterChange(input, prompts),
    controls: parseVorelLiveControls(input.controls),
  };
}

export const magentaModelId = (value: unknown) => check.modelId("modelId", value);
export const parseMagentaLiveMode = (value: unknown) => check.mode("mode", value);
export const parseVorelMixMode = (value: unknown) => check.mixMode("mixMode", value);
export const parseMagentaPrompt = (value: unknown) => check.promptText("prompt", value);
/**
 * Refusals name the field sourceId, the request's word for it, although the operations send it on
 * as midiSourceId.
 */
export const parseMagentaMidiSourceId = (value: unknown) => check.midiSourceId("sourceId", value);
export const parseVorelBankIndex = (value: unknown) =>
  check.memberOf("Vorel bankIndex", value, BANK_SLOTS, "must be 0, 1, or 2");

/** A control that is left out keeps its previous value. */
function parseMagentaLiveControls(
  value: unknown,
  previous: LiveControls = DEFAULT_LIVE_CONTROLS,
): LiveControls {
  const given = controlsObject(value);
  // Object.hasOwn keeps inherited names such as "toString" from passing as controls.
  const unknown = Object.keys(given).find((name) => !Object.hasOwn(CONTROL_CHECKS, name));
  if (unknown !== undefined) throw invalidLiveRequest(`Unknown live inference control: ${unknown}`);

  // Given values lie over the previous ones: with topK 50 before and { topK: 64 } given, 64 is
  // checked and the rest stays. A name that is present but undefined hides its previous value and
  // goes to the check as undefined.
  const wanted: RequestFields = { ...previous, ...given };
  // Walks the table and not the merged object, so extra fields of the previous controls, such as
  // Vorel's gate, do not slip into the result. Kept values are checked again along with new ones.
  const controls = Object.entries(CONTROL_CHECKS).map(([name, checkControl]) => [
    name,
    checkControl(name, wanted[name]),
  ]);
  return Object.fromEntries(controls);
}

function parseColliderLiveControls(value: unknown, previous?: LiveControls): LiveControls {
  // The fixed controls are spread last and win over what was given, but a bad value for one of
  // them is still refused first.
  return { ...parseMagentaLiveControls(value, previous), ...COLLIDER_FIXED_CONTROLS };
}

function parseVorelLiveControls(value: unknown, previous?: VorelLiveControls): VorelLiveControls {
  // The gate is taken out first, since the shared parser would refuse it as unknown. Left out, it
  // keeps its previous value, or false at a start; null is not left out and fails the boolean
  // check.
  const { midiGateEnabled = previous?.midiGateEnabled ?? false, ...rest } = controlsObject(value);
  return {
    ...parseMagentaLiveControls(rest, previous),
    midiGateEnabled: check.requireBoolean("midiGateEnabled", midiGateEnabled),
  };
}

export function parseControlsOf(
  session: { instrumentId: InstrumentId; controls: LiveControls },
  value: unknown,
): LiveControls {
  const { instrumentId, controls } = session;
  // The parameter type does not tie the instrument to its controls, hence the cast. It relies on a
  // Vorel session holding Vorel's controls.
  if (instrumentId === "vorel") return parseVorelLiveControls(value, controls as VorelLiveControls);
  const parse = instrumentId === "jam" ? parseMagentaLiveControls : parseColliderLiveControls;
  return parse(value, controls);
}

export function parseColliderRevision(value: unknown, name: string): number {
  // Zero is refused, so a record that starts at revision 0 can be followed by any accepted one.
  if (isIntegerBetween(value, 1)) return value;
  throw invalidLiveRequest(`${name} must be a positive safe integer`);
}

/**
 * When both are wrong, the prompt revision is the one reported.
 */
export function parseRevisions(input: RequestFields) {
  return {
    promptRevision: parseColliderRevision(input.promptRevision, "promptRevision"),
    blendRevision: parseColliderRevision(input.blendRevision, "blendRevision"),
  };
}

/**
 * The prompts must already be parsed: weights are looked up by their lower-cased IDs, so the keys
 * of the weights have to be in lower case.
 */
export function parseRosterChange(input: RequestFields, prompts: LivePrompt[]): RosterChange {
  return {
    ...parseRevisions(input),
    prompts,
    weights: parseColliderWeights(input.weights, prompts),
  };
}

export function parseColliderPromptId(value: unknown): string {
  // One spelling for each ID lets the rest of the code compare IDs as plain strings.
  if (isRfcUuid(value)) return value.toLowerCase();
  throw invalidLiveRequest("Collider prompt IDs must be UUIDs");
}

/** Answers the entries in slot order: Collider's audio entry comes first. */
export function parseMultiPrompts(
  value: unknown,
  instrumentId: BlendInstrumentId,
  { allowAudio }: { allowAudio: boolean },
): LivePrompt[] {
  const refusal = (rule: string) =>
    invalidLiveRequest(`${INSTRUMENT_WINDOW_TITLES[instrumentId]} ${rule}`);
  // The length is checked before the entries are parsed, so an oversized list costs no further
  // work.
  if (!Array.isArray(value) || !isIntegerBetween(value.length, 1, MAX_LIVE_PROMPTS)) {
    throw refusal(`prompts must contain between 1 and ${MAX_LIVE_PROMPTS} entries`);
  }
  const prompts = value.map((entry) => parsePromptEntry(entry, allowAudio, refusal));
  // Compares parsed IDs, so two that differ only in case count as duplicates.
  if (new Set(prompts.map(({ id }) => id)).size < prompts.length) {
    throw refusal("prompt IDs must be unique");
  }
  // Vorel keeps the order of the request and may mix text and audio freely.
  if (instrumentId === "vorel") return prompts;

  const audio = prompts.filter(({ kind }) => kind === "audio");
  const texts = prompts.filter(({ kind }) => kind === "text");
  if (audio.length > 1) throw refusal("supports one audio prompt");
  if (texts.length === 0) throw refusal("must retain at least one text prompt");
  // Both filters keep the order within their kind: text 1, audio, text 2 becomes audio, text 1,
  // text 2.
  return [...audio, ...texts];
}

/** Answers the weights in roster order, scaled to a sum of 1. Vorel's are refused in these words too. */
export function parseColliderWeights(
  value: unknown,
  prompts: readonly { id: string }[],
): LiveWeights {
  const refusal = (rule: string) => invalidLiveRequest(`Collider weights must ${rule}`);
  const ids = prompts.map(({ id }) => id);
  if (!isRecord(value)) throw refusal("be an object keyed by prompt ID");
  // A missing prompt is refused as much as an extra one; no weight is assumed to be 0.
  if (!hasExactKeys(value, ids)) throw refusal("exactly match the prompt roster");

  const weights = ids.map((id) => {
    const weight = value[id];
    if (!isUnitAmount(weight)) throw refusal("be finite numbers from 0 through 1");
    return { id, weight };
  });
  const sum = weights.reduce((total, { weight }) => total + weight, 0);
  // Weights that are all 0 would make the division below yield NaN.
  if (sum <= 0) throw refusal("have a positive sum");
  // Weights of 1 and 0.25 have the sum 1.25 and become 0.8 and 0.2. UUID keys are not
  // integer-like, so the object keeps the roster's order.
  return Object.fromEntries(weights.map(({ id, weight }) => [id, weight / sum]));
}

export function parseMagentaNoteSnapshot(value: unknown): NoteSnapshot {
  const snapshot = check.requireRecord("note snapshot", value);
  if (!hasExactKeys(snapshot, ["sequence", "notes"])) {
    throw invalidLiveRequest("note snapshot must contain only sequence and notes");
  }
  const { sequence } = snapshot;
  // Ends one below the largest safe integer, so that the next sequence number is still exact.
  if (!isIntegerBetween(sequence, 0, Number.MAX_SAFE_INTEGER - 1)) {
    throw invalidLiveRequest(
      "sequence must be a non-negative safe integer below Number.MAX_SAFE_INTEGER",
    );
  }
  const notes = ascendingNotes(snapshot.notes);
  // An empty list is truthy and passes, which is how all notes are released; only null leads to
  // the refusal.
  if (notes) return { sequence, notes };
  throw invalidLiveRequest("notes must contain unique MIDI note integers from 0 through 127");
}

/** Null unless the value is a list of distinct MIDI notes. */
export function ascendingNotes(value: unknown): number[] | null {
  // A set drops repeated values, so a smaller size means a duplicate.
  if (!Array.isArray(value) || new Set(value).size < value.length) return null;
  // True for an empty list, which is answered as an empty list. The sort works on a copy: 64, 60,
  // 67 becomes 60, 64, 67 and the input stays as it was.
  return value.every((note) => isIntegerBetween(note, 0, 127))
    ? value.toSorted((a, b) => a - b)
    : null;
}

export function isUnitAmount(value: unknown): value is number {
  // NaN fails both comparisons and Infinity the second, so no separate test for finite numbers is
  // needed.
  return typeof value === "number" && value >= 0 && value <= 1;
}

export function parseMagentaAudioPromptFileIdentity(value: unknown): FileIdentity {
  if (!isRecord(value)) throw invalidLiveRequest("Audio prompt file identity is invalid");
  if (!hasExactKeys(value, FILE_IDENTITY_FIELDS)) {
    throw invalidLiveRequest("Audio prompt file identity has invalid fields");
  }
  const fields = FILE_IDENTITY_FIELDS.map((name) => [
    name,
    canonicalUnsignedDecimal(value[name], name),
  ]);
  // One string comparison is enough, because the canonical form checked above leaves "0" as the
  // sole spelling of zero.
  if (value.expectedSize === "0") throw invalidLiveRequest("expectedSize must be positive");
  return Object.fromEntries(fields);
}

function canonicalUnsignedDecimal(value: unknown, name: string) {
  // Refuses signs, spaces and leading zeros, so equal numbers have equal strings. Twenty digits is
  // the length of the largest 64-bit value.
  if (typeof value !== "string" || !/^(0|[1-9]\d{0,19})$/.test(value)) {
    throw invalidLiveRequest(`${name} must be a canonical unsigned decimal string`);
  }
  // The pattern still admits twenty-digit values above the limit, such as 99999999999999999999.
  // BigInt compares them without rounding.
  if (BigInt(value) <= MAX_UINT64) return value;
  throw invalidLiveRequest(`${name} exceeds the native file-identity range`);
}

function controlsObject(value: unknown) {
  // Controls left out become an empty object, so all previous values stay. Null is refused.
  return value === undefined ? {} : check.requireRecord("controls", value);
}

/**
 * Answers a new object made of checked fields. The ID is checked before the kind, so an entry with
 * both wrong is refused for its ID.
 */
function parsePromptEntry(
  entry: unknown,
  allowAudio: boolean,
  refusal: (rule: string) => Error,
): LivePrompt {
  if (!isRecord(entry)) throw refusal("prompt entries must be objects");
  const id = parseColliderPromptId(entry.id);
  const { kind, label } = entry;
  if (kind === "text") {
    if (!hasExactKeys(entry, ["id", "kind", "text"])) {
      throw refusal("text prompts must contain only id, kind, and text");
    }
    return { id, kind, text: parseMagentaPrompt(entry.text) };
  }

  // Stands before the test of the kind, so at a start even an unknown kind gets this message.
  if (!allowAudio) throw refusal('start prompts must use kind "text"');
  if (kind !== "audio") throw refusal('prompt kind must be "text" or "audio"');
  // The label is optional, which rules out the exact key match used for text prompts.
  if (Object.keys(entry).some((key) => !["id", "kind", "label"].includes(key))) {
    throw refusal("audio prompts must contain only id, kind, and optional label");
  }
  // The key is omitted and not set to undefined.
  if (label === undefined) return { id, kind };
  if (!isPromptLabel(label)) throw refusal("audio prompt label is invalid");
  return { id, kind, label };
}
