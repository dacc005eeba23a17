import { MessageSquare, Send } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import {
  FEEDBACK_COMMENT_MAX_LENGTH,
  FEEDBACK_EMAIL_MAX_LENGTH,
  FEEDBACK_TYPES,
  type FeedbackType,
  isFeedbackType,
} from "../../../shared/feedback";
import { apiErrorMessage, isApiError } from "../../api/api-client";
import { AppMark } from "../../theme/app-mark";
import { Button } from "../../ui/button";
import { Input } from "../../ui/input";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/select";
import { Textarea } from "../../ui/textarea";
import {
  createFeedbackSubmitter,
  type FeedbackFormValues,
  validateFeedbackForm,
} from "./feedback-submitter";

const TYPE_LABELS: Record<FeedbackType, string> = {
  bug: "Bug",
  feature: "Feature Request",
  other: "Other",
};

const NOT_SENT = "Feedback could not be sent. Check your connection and try again.";
const LABEL = "mt-4 mb-1.5 flex items-baseline gap-1 font-medium text-[0.8125rem]";
const ASIDE = "font-normal text-muted-foreground text-xs";

export function FeedbackForm({ onSubmitted }: { onSubmitted: () => void }) {
  const [form, setForm] = useState<FeedbackFormValues>({ email: "", type: "", comment: "" });
  const [sending, setSending] = useState(false);
  const [message, setMessage] = useState<string>();
  const [submit] = useState(() => createFeedbackSubmitter());
  const button = useRef<HTMLButtonElement>(null);
  const change = (values: Partial<FeedbackFormValues>) => setForm({ ...form, ...values });

  async function send(event: FormEvent) {
    event.preventDefault();
    const problem = validateFeedbackForm(form);
    if (problem) return setMessage(problem);
    const submission = submit(form);
    if (!submission) return;
    // A field that is disabled would drop the focus.
    button.current?.focus();
    setSending(true);
    setMessage(undefined);
    const result = await submission;
    setSending(false);
    if (result.status === "submitted") onSubmitted();
    else setMessage((isApiError(result.error) && apiErrorMessage(result.error)) || NOT_SENT);
  }

  return (
    <div className="m-auto w-full max-w-md">
      <div className="flex items-start gap-3.5">
        <div className="shrink-0 rounded-xl border border-border/70 bg-muted/45 p-2">
          <AppMark className="size-7" />
        </div>
        <div>
          <h1 className="section-title leading-6">Tell us what you think</h1>
          <p className="help-text">
            Report a problem, suggest an idea, or share anything else that would make Tolmira
            better.
          </p>
        </div>
      </div>

      <form noValidate onSubmit={send}>
        <label htmlFor="feedback-email" className={LABEL}>
          Email <span className={ASIDE}>(optional)</span>
        </label>
        <Input
          id="feedback-email"
          type="email"
          autoComplete="email"
          autoFocus
          maxLength={FEEDBACK_EMAIL_MAX_LENGTH}
          placeholder="you@example.com"
          disabled={sending}
          value={form.email}
          onChange={(event) => change({ email: event.target.value })}
        />

        <label htmlFor="feedback-type" className={LABEL}>
          Type
        </label>
        <Select
          required
          disabled={sending}
          value={form.type}
          onValueChange={(type) => isFeedbackType(type) && change({ type })}
        >
          <SelectTrigger id="feedback-type" className="w-full">
            <SelectValue placeholder="Choose a feedback type" />
          </SelectTrigger>
          <SelectContent>
            {FEEDBACK_TYPES.map((type) => (
              <SelectItem key={type} value={type}>
                {TYPE_LABELS[type]}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>

        <div className={`${LABEL} justify-between`}>
          <label htmlFor="feedback-comment">Comment</label>
          <span className={`${ASIDE} tabular-nums`}>
            {[form.comment.length, FEEDBACK_COMMENT_MAX_LENGTH]
              .map((count) => count.toLocaleString("en-US"))
              .join("/")}
          </span>
        </div>
        <Textarea
          id="feedback-comment"
          rows={5}
          required
          maxLength={FEEDBACK_COMMENT_MAX_LENGTH}
          placeholder="What happened, or what would you like to see?"
          className="field-sizing-fixed block"
          disabled={sending}
          value={form.comment}
          onChange={(event) => change({ comment: event.target.value })}
        />

        <Button
          ref={button}
          type="submit"
          className="mt-4 w-full"
          busy={sending}
          disabled={!form.type || !form.comment.trim()}
        >
          {!sending && <Send />}
          {sending ? "Sending…" : "Send Feedback"}
        </Button>
        <p
          role={message ? "alert" : "status"}
          aria-live="polite"
          className="mt-2 min-h-5 text-center text-[color-mix(in_oklab,var(--destructive)_88%,var(--foreground))] text-xs/5"
        >
          {message}
        </p>
      </form>

      <p className="flex items-center justify-center gap-1.5 text-[10px] text-muted-foreground">
        <MessageSquare className="size-3" />
        App version and device details are included automatically.
      </p>
    </div>
  );
}
