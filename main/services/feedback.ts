/*
 * Turns untyped form input into a checked submission and posts it once to the configured feedback
 * address. Parsing throws a 400 error at the first bad field. Sending reports either 503, when no
 * usable answer came, or 502, when the service answered with a failure status. The two steps are
 * separate calls, and `submitFeedback` itself checks no field.
 */
import {
  FEEDBACK_COMMENT_MAX_LENGTH,
  type FeedbackSubmission,
  isFeedbackEmail,
  isFeedbackType,
} from "../../shared/feedback";
import { ServiceError } from "../frame/service-error";
import { configuredFeedbackUrl } from "./maker-services";

export interface FeedbackMetadata {
  appVersion: string;
  platform: string;
  architecture: string;
}

class FeedbackValidationError extends ServiceError {
  override name = "FeedbackValidationError";
  constructor(message: string) {
    super(400, message, "validation");
  }
}

class FeedbackSubmissionError extends ServiceError {
  override name = "FeedbackSubmissionError";
}

const FEEDBACK_SUBMISSION_TIMEOUT_MS = 15_000;

/**
 * The rest pattern gathers every key besides the three known ones, so a single extra key refuses
 * the whole submission.
 */
export function parseFeedbackSubmission({
  email,
  type,
  comment,
  ...others
}: Record<string, unknown>): FeedbackSubmission {
  if (Object.keys(others).length > 0)
    throw new FeedbackValidationError("Feedback contains an unsupported field.");
  const address = parseEmail(email);
  if (!isFeedbackType(type))
    throw new FeedbackValidationError("Type must be bug, feature, or other.");
  return { email: address, type, comment: parseComment(comment) };
}

/** Sends once and keeps nothing: to send again is the user's choice. */
export async function submitFeedback(
  submission: FeedbackSubmission,
  { appVersion, platform, architecture }: FeedbackMetadata,
  signal = AbortSignal.timeout(FEEDBACK_SUBMISSION_TIMEOUT_MS),
) {
  // Null when the address is unset or unusable; `response` is then null as well and nothing is
  // sent.
  const url = configuredFeedbackUrl();
  // A network failure, a timeout and a redirect all make `fetch` reject, and the catch turns each
  // into null. They therefore end in the same 503 as a missing address.
  const response =
    url &&
    (await fetch(url, {
      method: "POST",
      headers: { Accept: "application/json", "Content-Type": "application/json" },
      body: JSON.stringify({ ...submission, app_version: appVersion, platform, architecture }),
      redirect: "error",
      signal,
    }).catch(() => null));
  if (!response)
    throw new FeedbackSubmissionError(
      503,
      "The feedback service is unavailable.",
      "feedback_unavailable",
    );
  // The body is never read, only the status matters. Cancelling releases the connection, and a
  // failure to cancel must not change the outcome.
  await response.body?.cancel().catch(() => {});
  if (!response.ok)
    throw new FeedbackSubmissionError(
      502,
      "The feedback service rejected the submission.",
      "feedback_rejected",
    );
}

/**
 * A missing or blank email becomes null, as the address is optional. An explicit null is refused,
 * since the default replaces only undefined.
 */
function parseEmail(value: unknown = "") {
  if (typeof value !== "string") throw new FeedbackValidationError("Email must be a string.");
  const address = value.trim();
  if (address === "") return null;
  if (!isFeedbackEmail(address)) throw new FeedbackValidationError("Enter a valid email address.");
  return address;
}

function parseComment(value: unknown) {
  const comment = typeof value === "string" ? value.trim() : "";
  if (comment === "") throw new FeedbackValidationError("Comment is required.");
  // Counts UTF-16 units after trimming, so surrounding blanks don't use up the limit but an emoji
  // counts as two or more.
  if (comment.length > FEEDBACK_COMMENT_MAX_LENGTH) {
    const limit = FEEDBACK_COMMENT_MAX_LENGTH.toLocaleString("en-US");
    throw new FeedbackValidationError(`Comment must be at most ${limit} characters.`);
  }
  return comment;
}
