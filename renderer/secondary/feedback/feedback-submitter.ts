import {
  FEEDBACK_COMMENT_MAX_LENGTH,
  type FeedbackType,
  isFeedbackEmail,
} from "../../../shared/feedback";
import { apiPost } from "../../api/api-client";

/** As typed. Only the request carries trimmed texts. */
export interface FeedbackFormValues {
  email: string;
  type: FeedbackType | "";
  comment: string;
}

type FeedbackSubmitResult = { status: "submitted" } | { status: "failed"; error: unknown };

/** The first thing that is wrong with the form, if any. */
export function validateFeedbackForm(form: FeedbackFormValues) {
  const email = form.email.trim();
  const comment = form.comment.trim();
  if (email && !isFeedbackEmail(email)) return "Enter a valid email address.";
  if (!form.type) return "Choose a feedback type.";
  if (!comment) return "Add a comment before sending.";
  if (comment.length > FEEDBACK_COMMENT_MAX_LENGTH) {
    return "Keep your comment to 5,000 characters or fewer.";
  }
}

/** The submitter answers nothing while a submission is under way: two presses send one. */
export function createFeedbackSubmitter(
  send: (body: object) => Promise<unknown> = (body) => apiPost("/api/feedback", body),
) {
  let inFlight = false;

  async function submit(form: FeedbackFormValues): Promise<FeedbackSubmitResult> {
    inFlight = true;
    const email = form.email.trim();
    try {
      await send({ ...(email && { email }), type: form.type, comment: form.comment.trim() });
      return { status: "submitted" };
    } catch (error) {
      return { status: "failed", error };
    } finally {
      inFlight = false;
    }
  }
  return (form: FeedbackFormValues) => (inFlight || !form.type ? undefined : submit(form));
}
