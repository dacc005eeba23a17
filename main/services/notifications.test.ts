/*
 * Checks that saved notification preferences reach the listeners and that a failed save changes
 * nothing.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { getDb } from "../db/database";
import { appPreferences } from "../db/schema";
import { useTestDatabase } from "../db/testing/test-database";
import {
  getNotificationsEnabled,
  initializeNotificationSettings,
  onNotificationPreferenceChanged,
  setNotificationsEnabled,
} from "./notifications";

useTestDatabase();

it("tells every listener of each saved preference, and none of a failed save", async () => {
  await initializeNotificationSettings();
  // Reads the preference when called, so its results show that the new value was already in place
  // by then.
  const heard = vi.fn(getNotificationsEnabled);
  // Registered first, so its throw would keep `heard` from being called if the loop didn't catch
  // it.
  onTestFinished(onNotificationPreferenceChanged(() => expect.unreachable("A failing listener")));
  onTestFinished(onNotificationPreferenceChanged(heard));

  await setNotificationsEnabled(true);
  await setNotificationsEnabled(true);
  await getDb().delete(appPreferences);
  await expect(setNotificationsEnabled(false)).rejects.toThrow(
    "Notification preference is unavailable.",
  );

  expect(heard.mock.results.map(({ value }) => value)).toEqual([true, true]);
  expect(getNotificationsEnabled()).toBe(true);
});
