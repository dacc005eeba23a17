// One JSON line each way, on a connection of its own.
import { randomUUID } from "node:crypto";
import { connect } from "node:net";
import { hasExactKeys, isIntegerBetween, isRecord } from "../../../shared/guards";
import {
  type HelperOperation,
  MAGENTA_LIVE_PROTOCOL_VERSION,
  REQUIRED_CAPABILITIES,
} from "../../../shared/instruments/helper-contract";
import { admissionClosedError, HelperRequestError } from "./live-errors";

/**
 * Applies to every operation that isn't among the long ones.
 */
const REQUEST_TIMEOUT_MS = 5000;
const LONG_REQUEST_TIMEOUT_MS = 120_000;
/**
 * Counts bytes, including the line's end. It is also the size of the shared buffer, so a single
 * read can't go beyond it.
 */
const MAX_RESPONSE_BYTES = 65_536;
/** Every connection reads into this one, and copies out at once. That spares it a stream's work. */
const CHUNK = Buffer.alloc(MAX_RESPONSE_BYTES);

/** These load a model, decode audio or move its state. */
const LONG_OPERATIONS: HelperOperation[] = [
  "start",
  "reset",
  "set_audio_prompt",
  "prefill",
  "save_bank",
  "load_bank",
  "factory_reset",
];

/**
 * The caller owns the set and may share it among requests. Each request adds its own action and
 * removes it when it is settled.
 */
export interface RequestTarget {
  socketPath: string;
  authToken: string;
  /** One action for each request in flight, which fails it at once. */
  pendingRequestAborts: Set<() => void>;
}

/** The time-out counts silence: every chunk of the answer starts it anew. */
export function requestHelper(
  { socketPath, authToken, pendingRequestAborts }: RequestTarget,
  op: HelperOperation,
  payload: object = {},
  timeoutMs = magentaLiveHelperRequestTimeoutMs(op),
): Promise<unknown> {
  // Whichever comes first settles the promise: a whole line, an error, the end of the connection,
  // the time-out or an abort. What comes later can't change the outcome.
  return new Promise((resolve, reject) => {
    // First of all: the helper wakes up and accepts while the rest is made ready.
    const socket = connect({ path: socketPath, onread: { buffer: CHUNK, callback: hear } });
    const requestId = randomUUID();
    const silence = setTimeout(() => fail(helperFault(`${op} request timed out`)), timeoutMs);
    const abort = () => fail(admissionClosedError());
    const hearEnd = () => fail(helperFault("response was incomplete"));
    let received = Buffer.alloc(0);

    // Both outcomes pass through here. Otherwise the timer would still fire later, and the
    // caller's set would keep actions for requests long settled.
    function stopWaiting() {
      pendingRequestAborts.delete(abort);
      clearTimeout(silence);
    }

    function fail(error: unknown) {
      stopWaiting();
      socket.destroy();
      reject(error);
    }

    function hear(length: number) {
      // The copy is essential: the next read, perhaps on another connection, overwrites the shared
      // buffer.
      received = Buffer.concat([received, CHUNK.subarray(0, length)]);
      try {
        const line = responseLine(received);
        // An incomplete line only proves that the helper is alive. An answer in pieces 4 seconds
        // apart therefore passes a limit of 5 seconds, however many there are.
        if (line === undefined) silence.refresh();
        else succeed(parseResponse(line, requestId));
      } catch (error) {
        fail(error);
      }
      // Anything but false keeps the socket reading.
      return true;
    }

    function succeed(result: unknown) {
      stopWaiting();
      resolve(result);
      // From here on the helper may hang up without this being an incomplete response.
      socket.off("end", hearEnd);
      // Our side is ended after the caller has passed the result on.
      setImmediate(() => socket.destroyed || socket.end());
    }

    pendingRequestAborts.add(abort);
    socket.on("end", hearEnd).on("error", fail);
    // Fields added behind a spread would give every request a hidden class of its own.
    const request = Object.assign({}, payload, { requestId, authToken, op });
    // Node holds the line back until the connection stands. The request's own three fields were
    // assigned last, so a payload can't replace them.
    socket.write(`${JSON.stringify(request)}\n`);
  });
}

export function helperFault(what: string) {
  return new Error(`Magenta live helper ${what}`);
}

/**
 * The length is in UTF-16 units, and an empty string is refused whatever the limit.
 */
export function isShortText(value: unknown, maxLength: number): value is string {
  return typeof value === "string" && value !== "" && value.length <= maxLength;
}

/**
 * The keys are also the exact set of fields a handshake must have, so a new rule here makes a new
 * field compulsory.
 */
const HANDSHAKE_RULES = {
  capabilities: (value: unknown) =>
    Array.isArray(value) &&
    isIntegerBetween(value.length, 1, 32) &&
    value.every((name) => isShortText(name, 64)) &&
    new Set(value).size === value.length,
  protocolVersion: (value: unknown) => isIntegerBetween(value, 1),
  helperVersion: (value: unknown) => isShortText(value, 128),
  instanceId: (value: unknown) => isShortText(value, 128),
  pid: (value: unknown) => isIntegerBetween(value, 1),
  parentPid: (value: unknown) => isIntegerBetween(value, 1),
};

export interface HelperIdentity {
  instanceId: string;
  pid: number;
  parentPid: number;
}

/**
 * The shape is checked before any value is compared. The helper's version must equal the app's
 * exactly; there is no range of compatible ones.
 */
export function validateMagentaHandshake(
  value: unknown,
  expected: HelperIdentity & { appVersion: string },
) {
  const handshake = parseMagentaHandshake(value);
  if (handshake.protocolVersion !== MAGENTA_LIVE_PROTOCOL_VERSION)
    throw helperFault("protocol mismatch");
  if (handshake.helperVersion !== expected.appVersion) throw helperFault("version mismatch");
  if (!namesHelper(handshake, expected)) throw helperFault("process identity mismatch");
  // The cast holds because the rules have already proven a list of short texts.
  const capabilities = handshake.capabilities as string[];
  // The names are known to be distinct, so equal length and the presence of each required one mean
  // the same set, in any order.
  if (
    capabilities.length !== REQUIRED_CAPABILITIES.length ||
    !REQUIRED_CAPABILITIES.every((name) => capabilities.includes(name))
  ) {
    throw helperFault("capabilities mismatch");
  }
}

/**
 * Serves the handshake and the PID file alike. The comparison is strict: a PID written as the text
 * "12" doesn't match the number 12.
 */
export function namesHelper(
  record: Record<string, unknown>,
  { instanceId, pid, parentPid }: HelperIdentity,
) {
  return record.instanceId === instanceId && record.pid === pid && record.parentPid === parentPid;
}

function parseMagentaHandshake(value: unknown) {
  if (!isRecord(value)) throw new Error("Magenta live handshake must be an object");
  if (!hasExactKeys(value, Object.keys(HANDSHAKE_RULES))) {
    throw new Error("Magenta live handshake has invalid fields");
  }
  for (const [field, holds] of Object.entries(HANDSHAKE_RULES)) {
    if (!holds(value[field])) throw new Error(`Magenta live handshake has invalid ${field}`);
  }
  return value;
}

function magentaLiveHelperRequestTimeoutMs(op: HelperOperation) {
  return LONG_OPERATIONS.includes(op) ? LONG_REQUEST_TIMEOUT_MS : REQUEST_TIMEOUT_MS;
}

/** Undefined until the line is whole. */
function responseLine(bytes: Buffer) {
  // Checked with every chunk and before decoding, so an endless line is stopped as soon as it
  // passes the limit.
  if (bytes.length > MAX_RESPONSE_BYTES) throw helperFault("response exceeded size limit");
  // All bytes are decoded anew each time. A character cut in two by a chunk's border thus comes
  // out right once its rest has arrived.
  const text = bytes.toString();
  const end = text.indexOf("\n");
  if (end < 0) return undefined;
  if (text.slice(end).trim() !== "") throw helperFault("returned multiple responses");
  return text.slice(0, end);
}

function parseResponse(line: string, requestId: string) {
  let envelope: unknown;
  try {
    envelope = JSON.parse(line);
  } catch {
    // The parser's own message may quote the answer; this one doesn't.
    throw helperFault("returned invalid JSON");
  }
  if (!isRecord(envelope)) throw helperFault("response must be an object");
  const { ok, result, error } = envelope;
  if (envelope.requestId !== requestId || typeof ok !== "boolean") {
    throw helperFault("response identity mismatch");
  }
  // `ok` decides the third key. A success must carry "result" even if that is null, and must not
  // carry "error" beside it.
  if (!hasExactKeys(envelope, ["requestId", "ok", ok ? "result" : "error"])) {
    throw helperFault(`${ok ? "success" : "error"} envelope has invalid fields`);
  }
  if (ok) return result;
  if (
    hasExactKeys(error, ["code", "message"]) &&
    isShortText(error.code, 100) &&
    isShortText(error.message, 2000)
  ) {
    // Only a well-formed refusal by the helper gets this class, with the helper's code. A broken
    // answer ends in a plain error.
    throw new HelperRequestError(error.code, error.message);
  }
  throw helperFault("returned an invalid error");
}
