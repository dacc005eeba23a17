import { Check, RotateCcw } from "lucide-react";
import { useState } from "react";
import { Button } from "../../ui/button";
import { useDocumentTitle, WindowFrame } from "../window-frame";
import { FeedbackForm } from "./feedback-form";

const TITLE = "Send Feedback";

export function FeedbackPage() {
  const [submitted, setSubmitted] = useState(false);
  useDocumentTitle(TITLE);
  return (
    <WindowFrame title={TITLE}>
      <main className="flex min-h-0 flex-1 overflow-y-auto px-6 py-4">
        {submitted ? (
          <FeedbackSuccess
            onClose={() => window.close()}
            onSendAnother={() => setSubmitted(false)}
          />
        ) : (
          <FeedbackForm onSubmitted={() => setSubmitted(true)} />
        )}
      </main>
    </WindowFrame>
  );
}

function FeedbackSuccess(props: { onClose: () => void; onSendAnother: () => void }) {
  return (
    <div className="m-auto flex flex-col items-center text-center">
      <div className="grid size-14 place-items-center rounded-2xl bg-emerald-500/15 text-emerald-600 dark:text-emerald-400">
        <Check className="size-7" />
      </div>
      <h1 ref={takeFocus} tabIndex={-1} className="section-title mt-5 outline-none">
        Thanks for helping improve Tolmira.
      </h1>
      <p className="mt-1.5 text-muted-foreground">Your feedback has been sent to the team.</p>
      <div className="mt-6 flex gap-2">
        <Button variant="outline" onClick={props.onSendAnother}>
          <RotateCcw />
          Send Another
        </Button>
        <Button onClick={props.onClose}>Close</Button>
      </div>
    </div>
  );
}

/** The form that had the focus is gone. */
function takeFocus(element: HTMLElement | null) {
  element?.focus();
}
