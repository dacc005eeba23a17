/*
 * Shows the stored notifications in a titlebar panel and lets the user clear them all. The list
 * loads when its component mounts, and one hook holds the items, the error and the clearing state.
 * Items and an error can be present together: a failed clearing leaves the list in place beneath
 * the notice.
 */
import { Bell, CircleAlert, Info, TriangleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import type { AppNotification } from "../../../shared/notifications";
import { apiDelete, apiGet } from "../../api/api-client";
import { Button } from "../../ui/button";
import { Notice } from "../../ui/notice";
import { focusPanelAround, PanelNote, TitlebarPanel } from "./titlebar-panel";

export function NotificationsPopover() {
  return (
    <TitlebarPanel icon={<Bell />} title="Notifications">
      <NotificationList />
    </TitlebarPanel>
  );
}

/**
 * The error and warning icons carry a spoken name, since shape and color alone tell a screen
 * reader nothing of the level.
 */
const LEVEL_ICONS = {
  error: (
    <CircleAlert role="img" aria-label="Error" className="mt-0.5 size-4 shrink-0 text-error" />
  ),
  warning: (
    <TriangleAlert
      role="img"
      aria-label="Warning"
      className="mt-0.5 size-4 shrink-0 text-warning"
    />
  ),
  info: <Info className="mt-0.5 size-4 shrink-0 text-muted-foreground" />,
};

function NotificationList() {
  const { notifications, error, isClearing, clear } = useNotifications();
  // Null means not loaded yet, which differs from an empty list. A failed load leaves the list
  // null but sets the error, so the loading note gives way to the notice.
  if (!notifications && !error) return <PanelNote>Loading notifications…</PanelNote>;
  const timeFormat = new Intl.DateTimeFormat(undefined, {
    dateStyle: "medium",
    timeStyle: "short",
  });

  return (
    <>
      {notifications && notifications.length > 0 && (
        <Button
          variant="ghost"
          size="sm"
          className="absolute top-2.5 right-2.5"
          busy={isClearing}
          onClick={({ currentTarget }) => {
            // Focus moves away before the request starts, because a successful clearing empties
            // the list and removes this button while it would still hold the focus.
            focusPanelAround(currentTarget);
            void clear();
          }}
        >
          {isClearing ? "Clearing…" : "Clear all"}
        </Button>
      )}
      {error && <Notice className="m-3">{error}</Notice>}
      {notifications?.length === 0 && <PanelNote>No notifications yet.</PanelNote>}
      <ul className="divide-y">
        {notifications?.map(({ id, level, title, message, createdAt }) => (
          <li key={id} className="flex gap-3 px-4 py-3">
            {LEVEL_ICONS[level]}
            <div className="wrap-anywhere grid min-w-0 gap-0.5">
              <NotificationText title={title} message={message} />
              <time dateTime={createdAt} className="text-muted-foreground text-xs tabular-nums">
                {timeFormat.format(new Date(createdAt))}
              </time>
            </div>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Avoids saying the same thing twice. The title "Export failed" with the message "Export failed:
 * disk full" gives one line, while the message "Disk full" gives a title with a line of help
 * beneath it.
 */
function NotificationText({ title, message }: Pick<AppNotification, "title" | "message">) {
  // A page's own notice has the beginning of its message for a title.
  if (message.startsWith(title)) return <p className="font-medium">{message}</p>;
  return (
    <>
      <p className="font-medium">{title}</p>
      <p className="help-text">{message}</p>
    </>
  );
}

/**
 * The list is fetched once for each mount and isn't polled, so notifications that arrive later
 * appear only after the component mounts again.
 */
function useNotifications() {
  const [notifications, setNotifications] = useState<AppNotification[] | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [isClearing, setIsClearing] = useState(false);

  useEffect(() => {
    const request = new AbortController();
    apiGet<{ notifications: AppNotification[] }>("/api/notifications", {
      signal: request.signal,
    }).then(
      (answer) => setNotifications(answer.notifications),
      (failure) => {
        // Unmounting aborts the request, which also rejects it. That rejection is no failure to
        // report.
        if (!request.signal.aborted)
          setError(errorMessage(failure, "Failed to load notifications."));
      },
    );
    return () => request.abort();
  }, []);

  // The list is emptied only after the server has deleted its copy, so a failure keeps the items
  // on screen. Failures end up in the error state, which is why the caller can drop the promise.
  async function clear() {
    setIsClearing(true);
    try {
      await apiDelete("/api/notifications");
      setNotifications([]);
      setError(null);
    } catch (failure) {
      setError(errorMessage(failure, "Failed to clear notifications."));
    }
    // Reached after success and failure alike, since the catch above doesn't rethrow.
    setIsClearing(false);
  }

  return { notifications, error, isClearing, clear };
}
