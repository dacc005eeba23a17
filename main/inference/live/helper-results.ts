// The helper is another maker's program: every result is checked key by key before it is merged.
import {
  hasExactKeys,
  isIntegerBetween,
  isOneOf,
  isRecord,
  isRfcUuid,
} from "../../../shared/guards";
import {
  INSTRUMENT_IDS,
  INSTRUMENT_WINDOW_TITLES,
  type InstrumentId,
} from "../../../shared/instruments";
import { isCanonicalCoreMidiSourceId } from "../../../shared/instruments/core-midi-source-id";
import {
  LIVE_MODES,
  LIVE_TRANSPORTS,
  type LiveMode,
  type LiveTransport,
  VOREL_MIX_MODES,
  type VorelMixMode,
} from "../../../shared/instruments/live-controls";
import { isPromptLabel, MAX_LIVE_PROMPTS } from "../../../shared/instruments/live-prompts";
import {
  type BlendInstrumentId,
  LIVE_PROMPT_KINDS,
  LIVE_PROMPT_STATUSES,
  type LiveOutput,
  type LivePromptState,
  type LiveWeights,
  type MidiSourceInfo,
  type PromptTelemetry,
} from "../../../shared/instruments/live-session";
import { helperFault, isShortText } from "./helper-protocol";
import { HelperSessionFailedError } from "./live-errors";
import { ascendingNotes, isUnitAmount, parseColliderRevision } from "./live-validation";

/**
 * Says which fields a result must have. The operation modes have fixed ones; in a status they
 * depend on the instrument it names.
 */
export type ResultMode =
  "operation" | "prompt-operation" | `${BlendInstrumentId}-operation` | "status";

/** A result holds only the fields of its mode. */
export interface HelperSession extends Partial<LiveOutput> {
  sessionId: string;
  instrumentId?: InstrumentId;
  transport?: LiveTransport;
  activeNotes?: number[];
  midiSources?: MidiSourceInfo[];
  selectedMidiSourceId?: string | null;
  mode?: LiveMode;
  mixMode?: VorelMixMode;
  midiGateEnabled?: boolean;
  prompt?: PromptTelemetry;
  promptRevision?: number;
  blendRevision?: number;
  prompts?: HelperPrompt[];
  weights?: LiveWeights;
}

/**
 * In a roster the revision stands beside the prompts, not in each of them.
 */
type HelperPrompt = Omit<LivePromptState, "revision">;

/** The keys of a record in the order in which they are checked, each with its parser. */
type Fields = Record<string, (value: unknown, earlier: HelperSession) => unknown>;

/**
 * Both the exact keys of the metrics and the order in which they are checked.
 */
const METRICS = ["transformerMs", "totalMs", "bufferAvailable", "bufferCapacity", "droppedFrames"];

const REVISIONS: Fields = {
  promptRevision: (value) => parseColliderRevision(value, "helper promptRevision"),
  blendRevision: (value) => parseColliderRevision(value, "helper blendRevision"),
};

/**
 * The order matters: the weights are compared with the prompts parsed just before. The other way
 * round the prompts would still be an empty list, and every non-empty list of weights would be
 * refused.
 */
const roster = (instrumentId: BlendInstrumentId): Fields => ({
  prompts: (value) => parseHelperColliderPrompts(value, instrumentId),
  weights: (value, { prompts = [] }) => parseHelperColliderWeights(value, prompts),
});

/**
 * An empty entry means that the answer holds the session id and the state and nothing else.
 */
const OPERATION_FIELDS: Record<Exclude<ResultMode, "status">, Fields> = {
  operation: {},
  "prompt-operation": { prompt: parsePromptTelemetry },
  "collider-operation": { ...REVISIONS, ...roster("collider") },
  "vorel-operation": { ...REVISIONS, ...roster("vorel") },
};

const COMMON_STATUS: Fields = {
  // Passed through, because the instrument has been checked by the time its table is chosen.
  instrumentId: (value) => value,
  sampleRate: member("sampleRate", [48_000]),
  channels: member("channels", [2]),
  outputDevice: holding(
    "outputDevice",
    (value) => value === null || value === "" || isShortText(value, 200),
  ),
  transport: member("transport", LIVE_TRANSPORTS),
  // An empty list isn't nullish, so silence passes as it is.
  activeNotes: (value) => ascendingNotes(value) ?? refuse("activeNotes"),
  audioLevels: parseAudioLevels,
  midiSources: parseMidiSources,
  selectedMidiSourceId: holding(
    "selectedMidiSourceId",
    (value) => value === null || isCanonicalCoreMidiSourceId(value),
  ),
  metrics: parseMetrics,
};

/**
 * Each table is the complete list for its instrument. A field missing from a status, or one that
 * belongs to another instrument, makes the whole status invalid.
 */
const STATUS_FIELDS: Record<InstrumentId, Fields> = {
  jam: { ...COMMON_STATUS, mode: member("mode", LIVE_MODES), prompt: parsePromptTelemetry },
  collider: { ...COMMON_STATUS, ...REVISIONS, ...roster("collider") },
  vorel: {
    ...COMMON_STATUS,
    ...REVISIONS,
    mode: member("mode", LIVE_MODES),
    mixMode: member("Vorel mix mode", VOREL_MIX_MODES),
    midiGateEnabled: member("MIDI Gate state", [true, false]),
    ...roster("vorel"),
  },
};

/** Null when the helper has no session. */
export function parseStatusResult(value: unknown): HelperSession | null {
  // The key must be there: null says that there is no session, while an empty object is refused.
  const { session } = exactRecord(value, ["session"], "status result", "status fields");
  if (session === null) return null;
  return isRecord(session) ? parseHelperSession(session, "status") : refuse("status session");
}

/**
 * Checks the keys, the session id and the state, then runs each field's parser in the table's
 * order. The result holds the parsed values, never the raw record, and there is no partial result:
 * the first fault throws.
 */
export function parseHelperSession(value: unknown, mode: ResultMode): HelperSession {
  if (!isRecord(value)) return refuse("session status");
  const assertKeys = (fields: Fields) =>
    exactRecord(value, ["sessionId", "status", ...Object.keys(fields)], "session");

  // An operation's keys are known beforehand and are checked first. A status must first show its
  // instrument, so its keys follow further down, after the state. A failed session with unexpected
  // fields is therefore an invalid answer to an operation, but a failed session in a status.
  if (mode !== "status") assertKeys(OPERATION_FIELDS[mode]);
  const { sessionId, status, instrumentId } = value;
  // Any length will do, only not an empty text.
  if (!isShortText(sessionId, Infinity)) return refuse("sessionId");
  // Thrown as a class of its own, so that callers can tell a session that failed from an answer
  // that makes no sense.
  if (status === "failed") throw new HelperSessionFailedError();
  if (status !== "running") return refuse("session state");

  const fields =
    mode === "status"
      ? STATUS_FIELDS[member("instrumentId", INSTRUMENT_IDS)(instrumentId)]
      : OPERATION_FIELDS[mode];
  if (mode === "status") assertKeys(fields);

  const parsed: HelperSession & Record<string, unknown> = { sessionId };
  // `parsed` grows along the way and is handed to each parser, which is how the weights get at the
  // prompts.
  for (const [key, parse] of Object.entries(fields)) parsed[key] = parse(value[key], parsed);
  return parsed;
}

function parseMetrics(value: unknown) {
  const metrics = exactRecord(value, METRICS, "metrics");
  for (const name of METRICS) {
    const figure = metrics[name];
    // Zero is allowed. The test for finiteness has a use even after JSON: 1e999 is parsed as
    // Infinity.
    if (typeof figure !== "number" || !Number.isFinite(figure) || figure < 0) refuse(name);
  }
  return metrics;
}

function parseAudioLevels(value: unknown) {
  const levels = exactRecord(value, ["left", "right"], "audioLevels");
  for (const side of ["left", "right"])
    if (!isUnitAmount(levels[side])) refuse(`${side} audio level`);
  return levels;
}

function parseMidiSources(value: unknown) {
  // An empty list is fine, and so are 128 sources; the 129th is one too many.
  if (!Array.isArray(value) || value.length > 128) return refuse("midiSources");
  const sources = value.map((entry): MidiSourceInfo => {
    const { id, name, connected } = exactRecord(entry, ["id", "name", "connected"], "MIDI source");
    const isSound =
      isCanonicalCoreMidiSourceId(id) && isShortText(name, 200) && typeof connected === "boolean";
    return isSound ? { id, name, connected } : refuse("MIDI source");
  });
  // Only the id must be unique. Two devices may have the same name.
  if (!areDistinct(sources, "id")) throw helperFault("returned duplicate MIDI sources");
  return sources;
}

function parsePromptTelemetry(value: unknown): PromptTelemetry {
  // The label is optional, so it joins the expected keys only when the helper sent one.
  const telemetry = exactRecord(
    value,
    withLabelKey(value, ["kind", "status", "revision"]),
    "prompt telemetry",
  );
  return {
    kind: member("prompt kind", LIVE_PROMPT_KINDS)(telemetry.kind),
    status: member("prompt status", LIVE_PROMPT_STATUSES)(telemetry.status),
    revision: isIntegerBetween(telemetry.revision, 0)
      ? telemetry.revision
      : refuse("prompt revision"),
    ...labelOf(telemetry, "prompt label"),
  };
}

function parseHelperColliderPrompts(value: unknown, instrumentId: BlendInstrumentId) {
  const noun = `${INSTRUMENT_WINDOW_TITLES[instrumentId]} prompt`;
  // At least one prompt is needed; an empty roster is refused.
  if (!Array.isArray(value) || !isIntegerBetween(value.length, 1, MAX_LIVE_PROMPTS)) {
    return refuse(`${noun}s`);
  }
  const prompts = value.map((item): HelperPrompt => {
    const entry = exactRecord(item, withLabelKey(item, ["id", "kind", "slot", "status"]), noun);
    const { id, kind, status, slot, label } = entry;
    const isSound =
      isRfcUuid(id) &&
      isIntegerBetween(slot, 0, MAX_LIVE_PROMPTS - 1) &&
      isOneOf(kind, LIVE_PROMPT_KINDS) &&
      isOneOf(status, LIVE_PROMPT_STATUSES);
    if (!isSound) return refuse(noun);
    // The lower case is what the weights are matched by, and it must come before the test for
    // duplicates: one id written in two ways would otherwise count as two.
    const prompt = { id: id.toLowerCase(), kind, status, slot };
    return label === undefined ? prompt : { ...prompt, ...labelOf(entry, `${noun} label`) };
  });
  // Slots must differ but may leave gaps, and the order of the list doesn't matter.
  if (!areDistinct(prompts, "id") || !areDistinct(prompts, "slot")) refuse(`${noun} roster`);

  const audio = prompts.filter(({ kind }) => kind === "audio");
  if (instrumentId === "collider") {
    // Collider takes one audio prompt at most and never without a text prompt. An audio prompt
    // alone is refused, since 1 equals the length of the list; one audio in slot 0 and one text
    // pass.
    if (audio.length > 1 || audio.length === prompts.length) refuse(`${noun} roster`);
    if (audio.some(({ slot }) => slot !== 0))
      throw helperFault("returned audio outside Collider slot 0");
  }
  return prompts;
}

/**
 * Turns the list into a table from id to weight, in which there is exactly one weight for each
 * prompt.
 */
function parseHelperColliderWeights(value: unknown, prompts: HelperPrompt[]): LiveWeights {
  if (!Array.isArray(value) || value.length !== prompts.length) return refuse("Collider weights");
  const entries = value.map((entry) => {
    const { id, weight } = exactRecord(entry, ["id", "weight"], "Collider weight");
    const isSound = typeof id === "string" && isUnitAmount(weight);
    return isSound ? ([id.toLowerCase(), weight] as const) : refuse("Collider weight");
  });
  // A repeated id leaves one entry here. Weights for A and A with prompts A and B have the right
  // number, but then B isn't found. Equal lengths and every id found thus rule out duplicates and
  // strangers.
  const weights = Object.fromEntries(entries);
  // At least one weight must be above zero. The sum isn't checked.
  if (prompts.every(({ id }) => id in weights) && entries.some(([, weight]) => weight > 0))
    return weights;
  throw helperFault("returned mismatched Collider weights");
}

/**
 * Tells a value that is no record from one with wrong keys, and hands the record back unchanged.
 * The last argument is for a caller whose wording doesn't follow the pattern.
 */
function exactRecord(value: unknown, keys: string[], noun: string, keysNoun = `${noun} fields`) {
  if (!isRecord(value)) return refuse(noun);
  return hasExactKeys(value, keys) ? value : refuse(keysNoun);
}

/**
 * Takes any value, because it runs before the record is checked. Something that is no record gets
 * the plain keys and is refused by the check that follows.
 */
function withLabelKey(value: unknown, keys: string[]) {
  return isRecord(value) && "label" in value ? [...keys, "label"] : keys;
}

/**
 * Gives an object to spread, so that a prompt without a label gets no such key at all instead of
 * an undefined one.
 */
function labelOf({ label }: Record<string, unknown>, noun: string) {
  if (label === undefined) return {};
  return isPromptLabel(label) ? { label } : refuse(noun);
}

/**
 * Builds a parser from a list of allowed values. The const parameter keeps their literal types, so
 * the result is typed as one of them and not just as a string or number.
 */
function member<const Member>(noun: string, members: readonly Member[]) {
  return (value: unknown) => (isOneOf(value, members) ? value : refuse(noun));
}

/**
 * Like `member`, for a rule that isn't a list. The value keeps the type unknown.
 */
function holding(noun: string, holds: (value: unknown) => boolean) {
  return (value: unknown) => (holds(value) ? value : refuse(noun));
}

/**
 * Compares with a Set, so it fits texts and numbers; two equal objects would count as distinct.
 */
function areDistinct<Item>(items: Item[], key: keyof Item) {
  return new Set(items.map((item) => item[key])).size === items.length;
}

/**
 * Returns never, so it can stand in an expression, and the compiler takes the value as checked
 * after it.
 */
function refuse(noun: string): never {
  throw helperFault(`returned invalid ${noun}`);
}
