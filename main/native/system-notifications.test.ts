/*
 * Runs the native notifications against a test database and a fake notification class, so the path
 * from a created notice to something on screen is exercised whole. The fake keeps shown
 * notifications in a map by title, and removes them on close, so the map's keys are what the user
 * would see, oldest first. Delivery happens after the notice is created, so the tests poll for the
 * titles they expect. Each test stops the service at its end.
 */
import { EventEmitter } from "node:events";
import { expect, it, vi } from "vitest";
import { getDb } from "../db/database";
import { useTestDatabase } from "../db/testing/test-database";
import { createNotification, setNotificationsEnabled } from "../services/notifications";
import { startNativeNotifications } from "./system-notifications";

useTestDatabase();

async function start() {
  // Keyed by title, so the notices of one test need different titles to be counted apart.
  const onScreen = new Map<string, EventEmitter>();
  class SystemNotification extends EventEmitter {
    static isSupported = vi.fn(() => true);
    constructor(readonly options: { title: string; body: string }) {
      super();
    }
    show() {
      // Stands for a platform that fails while showing, so that one failed delivery can be seen
      // not to stop the next.
      if (this.options.title === "Unshowable") throw new Error("No notification centre");
      onScreen.set(this.options.title, this);
    }
    close() {
      onScreen.delete(this.options.title);
    }
  }
  const options = {
    isQuitting: vi.fn(() => false),
    isForeground: vi.fn(() => false),
    activate: vi.fn(async () => {}),
    SystemNotification,
  };
  // Switched on before the start, so that a test begins from a known preference.
  await setNotificationsEnabled(true);
  const stop = await startNativeNotifications(options);
  return { ...options, stop, onScreen, titles: () => [...onScreen.keys()] };
}

const notice = (title: string, db = getDb()) =>
  createNotification({ level: "info", title, message: "Ready to play." }, { db });

it("shows only committed notices, and only those made in the background while switched on", async () => {
  const { isForeground, isQuitting, titles, stop } = await start();
  for (const [title, condition] of [
    ["In front", isForeground],
    ["Quitting", isQuitting],
  ] as const) {
    condition.mockReturnValue(true);
    await notice(title);
    condition.mockReturnValue(false);
  }
  await setNotificationsEnabled(false);
  await notice("Switched off");
  await setNotificationsEnabled(true);
  await getDb()
    .transaction((tx) => notice("Rolled back", tx).then(() => tx.rollback()))
    .catch(() => {});
  // Passes every condition, but its `show` throws before the title is recorded.
  await notice("Unshowable");
  await getDb().transaction((tx) => notice("Committed", tx));

  // The committed notice is made last, so a wrongly shown earlier one would stand beside it in the
  // list.
  await expect.poll(titles).toEqual(["Committed"]);
  await stop();
});

it("holds the newest fifty, opens the window on a click, and lets go when stopped", async () => {
  const { activate, onScreen, titles, stop } = await start();
  const all = Array.from({ length: 51 }, (_, index) => `Sample ${index}`);
  for (const title of all) await notice(title);
  // With a limit of 50, the arrival of "Sample 50" makes 51 held, and the oldest, "Sample 0", is
  // closed.
  await expect.poll(titles).toEqual(all.slice(1));

  // The map keeps insertion order, so these are "Sample 1" and "Sample 2".
  const [clicked, clickedLate] = onScreen.values();
  clicked?.emit("click");
  await stop();
  clickedLate?.emit("click");
  expect(activate).toHaveBeenCalledOnce();
  // Its click already released "Sample 1", so stopping did not close it. The other 49 were still
  // held and were closed, and the late click on "Sample 2" activated nothing.
  expect(titles()).toEqual(["Sample 1"]);
});

it("asks for permission once, when notifications are switched on in a focused window", async () => {
  const { isForeground, SystemNotification, stop } = await start();
  isForeground.mockReturnValue(true);
  await setNotificationsEnabled(false);
  // Neither the start in the background nor switching off in front may raise the question.
  expect(SystemNotification.isSupported).not.toHaveBeenCalled();
  await setNotificationsEnabled(true);
  await setNotificationsEnabled(true);
  expect(SystemNotification.isSupported).toHaveBeenCalledOnce();
  await stop();
});
