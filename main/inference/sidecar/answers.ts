/*
 * Turns the sidecar's untyped JSON into typed handshakes, health reports and jobs, and throws on
 * the first thing that doesn't fit. `membersOf` checks that an answer is an object and returns a
 * reader, which runs one guard per member and words the error. The parsers look at form alone,
 * while `validateHandshake` and `validateRuntimeHealth` compare the values with the process that
 * the host has started. Results are built member by member, so whatever else an answer holds is
 * dropped.
 */
import { isIntegerBetween, isOneOf, isRecord } from "../../../shared/guards";
import type { SidecarHealth } from "../../../shared/inference";
import {
  REQUIRED_CAPABILITIES,
  SIDECAR_JOB_STATUSES,
  SIDECAR_PROTOCOL_VERSION,
  type SidecarHandshake,
  type SidecarJob,
} from "./protocol";

// Each parser names the first member that is wrong, so the order of its lines matters.

export function parseHandshake(value: unknown): SidecarHandshake {
  const member = membersOf("handshake", value);
  return {
    capabilities: [...member("capabilities", isListOf(isText))],
    protocolVersion: member("protocolVersion", isPositive),
    sidecarVersion: member("sidecarVersion", isFilled),
    instanceId: member("instanceId", isFilled),
    pid: member("pid", isPositive),
    parentPid: member("parentPid", isPositive),
  };
}

/** Proves that what answers on the socket is the process that this host started. */
export function validateHandshake(
  { protocolVersion, sidecarVersion, instanceId, pid, parentPid, capabilities }: SidecarHandshake,
  expected: { instanceId: string; childPid: number; parentPid: number; appVersion: string },
) {
  // The protocol is compared first, because a mismatch there explains the others best.
  if (protocolVersion !== SIDECAR_PROTOCOL_VERSION) {
    throw new Error(
      `Sidecar protocol mismatch: expected ${SIDECAR_PROTOCOL_VERSION}, got ${protocolVersion}`,
    );
  }
  if (sidecarVersion !== expected.appVersion) {
    throw new Error(
      `Sidecar version mismatch: expected ${expected.appVersion}, got ${sidecarVersion}`,
    );
  }
  // The instance id is drawn anew for each launch, so another sidecar of the same version fails
  // here. The two process ids then tie the answer to this child and this host.
  if (instanceId !== expected.instanceId) throw new Error("Sidecar instance identity mismatch");
  if (pid !== expected.childPid) throw new Error("Sidecar PID mismatch");
  if (parentPid !== expected.parentPid) throw new Error("Sidecar parent PID mismatch");
  // Names just the first one missing. Capabilities beyond the required ones are no error.
  const missing = REQUIRED_CAPABILITIES.find((capability) => !capabilities.includes(capability));
  if (missing) throw new Error(`Sidecar is missing required capability: ${missing}`);
}

/**
 * Checks the form only: "shutting-down" passes here and is refused by `validateRuntimeHealth`.
 * `Number.MAX_VALUE` as the upper bound keeps out an infinite uptime.
 */
function parseSidecarHealth(value: unknown): SidecarHealth {
  const member = membersOf("health", value);
  return {
    status: member("status", (status) => isOneOf(status, ["ok", "shutting-down"])),
    instanceId: member("instanceId", isFilled),
    workerPid: member("workerPid", isNullOr(isPositive)),
    uptimeSeconds: member("uptimeSeconds", isNumberUpTo(Number.MAX_VALUE)),
    activeJobId: member("activeJobId", isNullOr(isText)),
    acceptingJob: member("acceptingJob", isBoolean),
    models: parseModels(member("models", isRecord)),
    pid: member("pid", isPositive),
  };
}

/** A busy sidecar is healthy. Only those about to hand it work ask for `requireAccepting`. */
export function validateRuntimeHealth(
  runtime: { instanceId: string; pid: number | undefined },
  value: unknown,
  { requireAccepting = false } = {},
): SidecarHealth {
  const health = parseSidecarHealth(value);
  // While the process has no pid, `runtime.pid` is undefined and can't equal the parsed pid, so
  // health is refused then as well.
  if (
    health.status !== "ok" ||
    health.instanceId !== runtime.instanceId ||
    health.pid !== runtime.pid
  ) {
    throw new Error("Sidecar health identity or readiness mismatch");
  }
  // Told apart from the error above, since here the right sidecar has answered and is merely busy.
  if (requireAccepting && !health.acceptingJob) {
    throw new Error("Inference sidecar is not accepting a job");
  }
  return health;
}

/**
 * `progress` is a fraction: 0.5 is half done, and 50 is refused. Members are checked one by one
 * and not against each other, so whoever reads a completed job still has to allow for a null
 * `result`.
 */
export function parseSidecarJob(value: unknown): SidecarJob {
  const member = membersOf("job", value);
  return {
    jobId: member("jobId", isFilled),
    status: member("status", (status) => isOneOf(status, SIDECAR_JOB_STATUSES)),
    progress: member("progress", isNumberUpTo(1)),
    result: member("result", isNullOr(isRecord)),
    error: member("error", isNullOr(isJobError)),
  };
}

/**
 * Reads the nested cache report in three steps: the models, then each model's record, then its
 * members. The third argument replaces the member's name in the error, so a wrong `t5Loaded` is
 * reported as invalid "Stable Audio cache state".
 */
function parseModels(models: Record<string, unknown>): SidecarHealth["models"] {
  const [audioState, qwenState] = ["Stable Audio cache state", "Qwen cache state"];
  const model = membersOf("health", models);
  const audio = membersOf("health", model("stableAudio", isRecord, audioState));
  const qwen = membersOf("health", model("qwen", isRecord, qwenState));
  const names = (list: string) => audio(list, isListOf(isNotBlank), `Stable Audio ${list}`);

  const stableAudio = {
    persistent: audio<true>("persistent", (persistent) => persistent === true, audioState),
    loaded: audio("loaded", isBoolean, audioState),
    t5Loaded: audio("t5Loaded", isBoolean, audioState),
    latentEntries: audio("latentEntries", (count) => isIntegerBetween(count, 0), audioState),
    ditEntries: audio("ditEntries", isListOf(isDitEntry), "Stable Audio DiT cache"),
    conditionerModelIds: names("conditionerModelIds"),
    decoderIds: names("decoderIds"),
    encoderIds: names("encoderIds"),
  };
  // The `Array.isArray` test picks the four lists out of the record, so another list added above
  // would count by itself. `persistent` and `loaded` are no contents and stay out.
  const holdsAnything =
    stableAudio.t5Loaded ||
    stableAudio.latentEntries > 0 ||
    Object.values(stableAudio).some((list) => Array.isArray(list) && list.length > 0);
  // Both directions are refused: one latent entry with `loaded` false, and `loaded` true with
  // nothing in the cache.
  if (stableAudio.loaded !== holdsAnything) {
    throw new Error("Sidecar health has contradictory Stable Audio cache state");
  }

  // Read before the id because it chooses the guard: a loaded model needs an id that isn't blank,
  // and otherwise the id must be exactly null.
  const loaded = qwen("loaded", isBoolean, qwenState);
  const modelId = qwen<string | null>(
    "modelId",
    loaded ? isNotBlank : (id) => id === null,
    qwenState,
  );
  return { stableAudio, qwen: { loaded, modelId } };
}

type Guard<Value> = (value: unknown) => value is Value;

/**
 * The type of the guard becomes the type of the member, so the parsers need no casts. A missing
 * member reaches the guard as undefined, which the guards here refuse, those for nullable members
 * included.
 */
function membersOf(answer: string, value: unknown) {
  if (!isRecord(value)) throw new Error(`Sidecar ${answer} must be an object`);
  return <Value>(name: string, isValid: Guard<Value>, toldAs = name): Value => {
    const member = value[name];
    if (!isValid(member)) throw new Error(`Sidecar ${answer} has invalid ${toldAs}`);
    return member;
  };
}

/**
 * Without a written return type, TypeScript infers a type predicate from the comparison. Annotated
 * as plain boolean, it would no longer fit `Guard`.
 */
const isText = (value: unknown) => typeof value === "string";
const isBoolean = (value: unknown) => typeof value === "boolean";
/**
 * A single space passes here but not in `isNotBlank`.
 */
const isFilled = (value: unknown): value is string => isText(value) && value !== "";
const isNotBlank = (value: unknown): value is string => isText(value) && value.trim() !== "";
/**
 * Whole numbers from 1 up, so 0 and 1.5 are refused.
 */
const isPositive = (value: unknown): value is number => isIntegerBetween(value, 1);

const isDitEntry = (value: unknown): value is { modelId: string; latentLength: number } =>
  isRecord(value) && isNotBlank(value.modelId) && isPositive(value.latentLength);

/**
 * Empty strings are allowed, so that a failure with an empty message still reaches the caller.
 */
const isJobError = (value: unknown): value is { code: string; message: string } =>
  isRecord(value) && isText(value.code) && isText(value.message);

/**
 * Both ends are included: up to 1 takes 0, 0.25 and 1. NaN fails, as each comparison with it is
 * false.
 */
function isNumberUpTo(max: number) {
  return (value: unknown): value is number =>
    typeof value === "number" && value >= 0 && value <= max;
}

/**
 * Null has to be sent explicitly. A member that was left out is undefined and still counts as
 * invalid.
 */
function isNullOr<Value>(isValid: Guard<Value>) {
  return (value: unknown): value is Value | null => value === null || isValid(value);
}

/**
 * An empty list passes, since `every` is true for it.
 */
function isListOf<Value>(isValid: Guard<Value>) {
  return (value: unknown): value is Value[] => Array.isArray(value) && value.every(isValid);
}
