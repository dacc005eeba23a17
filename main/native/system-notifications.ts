import { app, BrowserWindow, type DesktopShell, Notification } from "#desktop";
import { getPglite } from "../db/database";
import { reportDiagnosticError } from "../frame/diagnostics";
import { Lifetime } from "../frame/lifetime";
import {
  getNotification,
  getNotificationsEnabled,
  onNotificationPreferenceChanged,
} from "../services/notifications";

const MAX_HELD_NOTIFICATIONS = 50;

interface NativeNotificationOptions {
  isQuitting(): boolean;
  /** Brings the main window forward. */
  activate(): Promise<unknown>;
  isForeground?: () => boolean;
  SystemNotification?: DesktopShell["Notification"];
}

/**
 * Shows each new notice as a system notification while no window has focus. It hears of them from
 * the database, and so only once their transaction has committed. Gives the function that stops it.
 */
export async function startNativeNotifications({
  isQuitting,
  activate,
  isForeground = someWindowHasFocus,
  SystemNotification = Notification,
}: NativeNotificationOptions): Promise<() => Promise<void>> {
  // A notification that nobody holds is collected, and its click is lost with it.
  const delivered = new Set<Notification>();
  let active = true;
  let permissionPrepared = false;

  const isRunning = () => active && !isQuitting();
  const isWanted = () => isRunning() && getNotificationsEnabled();
  const canNotify = () => isWanted() && !isForeground();

  /** The first question for support makes macOS ask the user, who should be looking at us then. */
  function prepareAuthorization() {
    if (permissionPrepared || !isWanted() || !isForeground()) return;
    try {
      permissionPrepared = SystemNotification.isSupported();
    } catch {
      console.warn("[notifications] Could not initialize macOS notification permission.");
    }
  }

  async function deliver(id: string) {
    if (!canNotify() || !SystemNotification.isSupported()) return;
    const notice = await getNotification(id);
    if (!notice || !canNotify()) return;

    const notification = new SystemNotification({ title: notice.title, body: notice.message });
    hold(notification);
    try {
      notification.show();
    } catch (error) {
      delivered.delete(notification);
      throw error;
    }
    const [oldest] = delivered;
    if (oldest && delivered.size > MAX_HELD_NOTIFICATIONS) dismiss(oldest);
  }

  function hold(notification: Notification) {
    delivered.add(notification);
    notification.on("close", () => delivered.delete(notification));
    notification.on("failed", () => {
      delivered.delete(notification);
      console.warn("[notifications] macOS could not display a notification.");
    });
    notification.on("click", () => {
      delivered.delete(notification);
      if (!isRunning()) return;
      activate().catch((error) =>
        reportDiagnosticError("Opening Tolmira from a notification", error),
      );
    });
  }

  function dismiss(notification: Notification) {
    delivered.delete(notification);
    notification.close();
  }

  const lifetime = new Lifetime();
  lifetime.add(() => delivered.forEach(dismiss));
  lifetime.add(
    // An exception in this callback would end the process.
    await getPglite().listen("tolmira_notification", (id) => {
      deliver(id).catch(() =>
        console.warn("[notifications] A notification could not be delivered."),
      );
    }),
  );
  lifetime.add(onNotificationPreferenceChanged(prepareAuthorization));
  app.on("browser-window-focus", prepareAuthorization);
  lifetime.add(() => app.off("browser-window-focus", prepareAuthorization));
  prepareAuthorization();

  return () => {
    active = false;
    return lifetime.end();
  };
}

function someWindowHasFocus() {
  return BrowserWindow.getAllWindows().some(
    (window) => !window.isDestroyed() && window.isFocused(),
  );
}
