/*
 * Stores and lists the application's notices, and keeps the preference for system notifications.
 * Notices live only in the database, while the preference is also held in memory so that it can be
 * read synchronously. `initializeNotificationSettings` must run before that copy reflects the
 * stored value; afterwards `setNotificationsEnabled` keeps both in step.
 */
import { desc, eq } from "drizzle-orm";
import type { AppNotification, NewNotification } from "../../shared/notifications";
import { type Database, getDb } from "../db/database";
import { notifications } from "../db/schema";
import { readAppPreferences, saveAppPreferences } from "./app-preferences";

const PREFERENCE_UNAVAILABLE = "Notification preference is unavailable.";

/**
 * Stays false until the stored preference has been loaded.
 */
let notificationsEnabled = false;
const preferenceListeners = new Set<() => void>();

/** Stores a notice. The database announces it once the surrounding transaction has committed. */
export async function createNotification(
  { level, title, message }: NewNotification,
  { db = getDb() }: { db?: Database } = {},
): Promise<AppNotification> {
  // A caller inside a transaction passes its handle as `db`, so the notice is rolled back together
  // with the rest.
  const [row] = await db.insert(notifications).values({ level, title, message }).returning();
  if (!row) throw new Error("The notification was not stored.");
  return toAppNotification(row);
}

/** Newest first. */
export async function listNotifications(limit = 50): Promise<AppNotification[]> {
  const rows = await getDb()
    .select()
    .from(notifications)
    .orderBy(desc(notifications.createdAt))
    .limit(limit);
  return rows.map(toAppNotification);
}

export async function getNotification(id: string): Promise<AppNotification | null> {
  const [row] = await getDb().select().from(notifications).where(eq(notifications.id, id));
  return row ? toAppNotification(row) : null;
}

/** Answers how many there were. */
export async function clearNotifications(): Promise<number> {
  // `returning` yields one row per deleted notice, which gives the count; an empty table answers
  // 0.
  const cleared = await getDb().delete(notifications).returning({ id: notifications.id });
  return cleared.length;
}

export async function initializeNotificationSettings() {
  const preferences = await readAppPreferences();
  if (!preferences) throw new Error(PREFERENCE_UNAVAILABLE);
  notificationsEnabled = preferences.notificationsEnabled;
}

/** Whether notices also appear as system notifications. */
export function getNotificationsEnabled() {
  return notificationsEnabled;
}

export async function setNotificationsEnabled(enabled: boolean) {
  // The row is written first. If it is missing, the throw leaves the value in memory unchanged and
  // no listener is called.
  const saved = await saveAppPreferences({ notificationsEnabled: enabled });
  if (!saved) throw new Error(PREFERENCE_UNAVAILABLE);
  notificationsEnabled = enabled;
  // The value is already saved and assigned, so listeners can read it through
  // `getNotificationsEnabled`. One that throws is logged and the next still runs.
  for (const listener of preferenceListeners) {
    try {
      listener();
    } catch {
      console.warn("[notifications] Could not apply the saved notification preference.");
    }
  }
}

/** The listener hears of every save, also of an unchanged value. Answers how to remove it. */
export function onNotificationPreferenceChanged(listener: () => void): () => void {
  preferenceListeners.add(listener);
  return () => void preferenceListeners.delete(listener);
}

/**
 * Dates become ISO strings, as the shared type wants; the other columns pass through unchanged.
 */
function toAppNotification(row: typeof notifications.$inferSelect): AppNotification {
  return { ...row, createdAt: row.createdAt.toISOString() };
}
