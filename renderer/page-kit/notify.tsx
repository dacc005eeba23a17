import { CircleAlert, CircleCheck, TriangleAlert } from "lucide-react";
import { Toaster, toast } from "sonner";
import {
  type NewNotification,
  NOTIFICATION_MESSAGE_MAX_LENGTH,
  NOTIFICATION_TITLE_MAX_LENGTH,
} from "../../shared/notifications";
import { apiPost } from "../api/api-client";

/** Shows a message for a few seconds, and keeps it in the notification centre. Never throws. */
export const notify = {
  success: (text: string) => announce("success", text),
  warning: (text: string) => announce("warning", text),
  error: (text: string) => announce("error", text),
};

/** Where the messages appear. Behind a modal dialog they can't be clicked, so none has an action. */
export function MessageRegion() {
  return (
    <Toaster
      containerAriaLabel="Messages"
      hotkey={[]}
      position="bottom-center"
      offset={ABOVE_PREVIEW_BAR}
      mobileOffset={{ ...ABOVE_PREVIEW_BAR, ...CLEAR_OF_RAIL }}
      style={{ fontFamily: "inherit" }}
      icons={{
        success: <CircleCheck className="size-4 text-success" />,
        warning: <TriangleAlert className="size-4 text-warning" />,
        error: <CircleAlert className="size-4 text-error" />,
      }}
      toastOptions={{
        unstyled: true,
        // The whole text is in the notification centre.
        classNames: { title: "line-clamp-5" },
        className:
          "no-drag wrap-anywhere flex w-full items-center gap-2.5 rounded-card border bg-popover px-4 py-3 text-[0.8125rem]/5 text-popover-foreground shadow-(--toast-shadow) data-[expanded=false]:data-[front=false]:*:opacity-0",
      }}
    />
  );
}

const ABOVE_PREVIEW_BAR = { bottom: "6.5rem" };
const CLEAR_OF_RAIL = { left: "6rem", right: "6rem" };

function announce(kind: "success" | "warning" | "error", text: string) {
  // With its text for an id, a message that repeats is shown once.
  if (text) toast[kind](text, { id: text });

  const notice: NewNotification = {
    level: kind === "success" ? "info" : kind,
    title: text.slice(0, NOTIFICATION_TITLE_MAX_LENGTH),
    message: text.slice(0, NOTIFICATION_MESSAGE_MAX_LENGTH),
  };
  apiPost("/api/notifications", notice).catch((error) => {
    console.warn("[notifications] Could not save the notification.", error);
  });
}
