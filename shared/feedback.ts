import { isOneOf } from "./guards";

export const FEEDBACK_TYPES = ["bug", "feature", "other"] as const;
export type FeedbackType = (typeof FEEDBACK_TYPES)[number];

/** Both in UTF-16 units of the trimmed text. */
export const FEEDBACK_EMAIL_MAX_LENGTH = 254;
export const FEEDBACK_COMMENT_MAX_LENGTH = 5000;

export interface FeedbackSubmission {
  email: string | null;
  type: FeedbackType;
  comment: string;
}

const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export function isFeedbackType(value: unknown): value is FeedbackType {
  return isOneOf(value, FEEDBACK_TYPES);
}

/** The length comes first: on a long text the pattern takes quadratic time. */
export function isFeedbackEmail(address: string) {
  return address.length <= FEEDBACK_EMAIL_MAX_LENGTH && EMAIL_PATTERN.test(address);
}
