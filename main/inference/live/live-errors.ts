/*
 * Sorts the failures of live inference and decides who learns what about them. Errors built here
 * already carry a public status and code, and helperPublicError passes them on unchanged. Storage
 * faults and helper refusals are translated there, the latter by looking up the helper's code in
 * two tables, and what matches nothing becomes a general 503. Two predicates read the same error
 * classes to tell a lost session from an unknown outcome, and logFailure writes the detailed
 * message to the console once secrets are replaced.
 */
import { errorMessage } from "../../../shared/errors";
import { redactLogText } from "../../frame/log-redaction";
import { ServiceError } from "../../frame/service-error";
import { isDiskFull } from "../../frame/storage-errors";
import { StorageUnavailableError } from "../../storage/store-root";

/** How every live operation fails. */
export class MagentaLiveError extends ServiceError {
  override name = "MagentaLiveError";

  constructor(
    status: number,
    override readonly code: string,
    message: string,
  ) {
    // The base class takes the message before the code, the reverse of this constructor. Both are
    // strings, so a swap would still compile.
    super(status, message, code);
  }
}

/** The helper refused a request. Its message reaches only the log. */
export class HelperRequestError extends Error {
  override name = "HelperRequestError";

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/**
 * Has no code, so isFatalSessionError knows it by its class and a page is given the general 503.
 */
export class HelperSessionFailedError extends Error {
  override name = "HelperSessionFailedError";

  constructor() {
    super("Magenta live helper reported a failed session");
  }
}

export const SESSION_NOT_FOUND = "Live inference session not found";
export const NO_SPACE_LEFT = "Not enough free disk space. Free up space on this Mac and try again.";
export const ANOTHER_SESSION_ACTIVE = "Another live inference session is already active";

export function invalidLiveRequest(message: string) {
  return new MagentaLiveError(400, "validation", message);
}

export function liveConflict(message: string) {
  return new MagentaLiveError(409, "live_inference_busy", message);
}

export function admissionClosedError() {
  return new MagentaLiveError(409, "live_inference_closing", "Live inference is closing");
}

/**
 * Compares the code because liveConflict answers with status 409 too.
 */
export function isAdmissionClosedError(error: unknown): boolean {
  return error instanceof MagentaLiveError && error.code === "live_inference_closing";
}

/**
 * These codes do not reach the page: helperPublicError answers each with live_inference_busy, as
 * for a conflict found by the host.
 */
const HELPER_BUSY = ["busy", "live_session_busy", "session_already_started"];

/** The refusals that keep the helper's code. */
const HELPER_REFUSALS: [status: number, message: string, codes: string[]][] = [
  [404, SESSION_NOT_FOUND, ["session_not_found", "no_active_session", "session_mismatch"]],
  [400, "Invalid live inference request", ["invalid_request"]],
  [400, "The selected audio prompt is no longer available or is invalid", ["invalid_audio_prompt"]],
  [413, "Audio prompts must be 100 MiB or smaller", ["audio_prompt_too_large"]],
  [422, "The selected file is not a supported audio prompt", ["audio_prompt_decode_failed"]],
  [404, "The selected Vorel bank is empty", ["bank_not_found"]],
  [503, "The live inference session stopped while applying the operation", ["session_stopped"]],
  [
    400,
    "The selected Vorel bank is invalid",
    ["invalid_bank", "invalid_bank_index", "invalid_bank_path"],
  ],
  [
    422,
    "The selected file could not be used to prefill Vorel",
    [
      "prefill_decode_failed",
      "prefill_unavailable",
      "prefill_model_load_failed",
      "prefill_audio_too_short",
      "prefill_failed",
    ],
  ],
  [409, "The selected MIDI source is not connected", ["midi_source_unavailable"]],
  [409, "The note snapshot sequence is stale", ["stale_note_sequence"]],
  [
    409,
    "The live prompt state changed before this update was applied",
    [
      "stale_prompt_revision",
      "stale_blend_revision",
      "prompt_revision_mismatch",
      "audio_prompt_not_loaded",
      "unsupported_instrument_operation",
    ],
  ],
];

/** What a page is told of any failure. */
export function helperPublicError(error: unknown): MagentaLiveError {
  if (error instanceof MagentaLiveError) return error;
  if (error instanceof StorageUnavailableError) {
    return new MagentaLiveError(error.status, "storage_unavailable", error.message);
  }
  if (isDiskFull(error)) return new MagentaLiveError(507, "insufficient_disk_space", NO_SPACE_LEFT);
  if (error instanceof HelperRequestError) {
    if (HELPER_BUSY.includes(error.code)) return liveConflict(ANOTHER_SESSION_ACTIVE);
    // The first row that lists the code wins, so a code belongs in one row. For example,
    // invalid_bank_path gives status 400, the text "The selected Vorel bank is invalid" and the
    // code invalid_bank_path; the helper's own message is dropped.
    const known = HELPER_REFUSALS.find(([, , codes]) => codes.includes(error.code));
    if (known) return new MagentaLiveError(known[0], error.code, known[1]);
  }
  // A helper code found in neither table ends here as well, such as generation_failed, and the
  // page sees neither that code nor its message.
  return new MagentaLiveError(
    503,
    "live_inference_unavailable",
    "The live inference service is unavailable",
  );
}

/**
 * Read independently of HELPER_REFUSALS: a code can be fatal to the session and still have a
 * public text of its own, as session_stopped does.
 */
const FATAL_CODES = [
  "generation_failed",
  "session_stopped",
  "no_active_session",
  "session_mismatch",
];

/** The helper's session is gone or broken. */
export function isFatalSessionError(error: unknown): boolean {
  if (error instanceof HelperSessionFailedError) return true;
  return error instanceof HelperRequestError && FATAL_CODES.includes(error.code);
}

/** A time-out, a lost connection or nonsense: nobody knows what the helper did. */
export function isTransportFailure(error: unknown): boolean {
  // Decided by exclusion, so HelperSessionFailedError and thrown values that are no Error count
  // here too.
  return !(error instanceof HelperRequestError || error instanceof MagentaLiveError);
}

export interface LogSecrets {
  authToken: string;
  /** A path stands before its folder, so that it is replaced as one. */
  paths: readonly string[];
}

export function logFailure(scope: string, error: unknown, secrets?: LogSecrets) {
  let message = errorMessage(error);
  if (secrets) {
    message = message.replaceAll(secrets.authToken, "[redacted-auth-token]");
    // Empty paths are dropped because replaceAll with an empty search string would put the marker
    // between all characters. Order matters: if /a/b were replaced before /a/b/song.wav, the name
    // song.wav would stay in the log.
    for (const path of secrets.paths.filter(Boolean)) {
      message = message.replaceAll(path, "[redacted-runtime-path]");
    }
  }
  console.error(`[magenta-live] ${scope}: ${redactLogText(message)}`);
}
