/*
 * Runs the theme service against a test database, from saving a theme to handing it to windows.
 * The tests share the service's module state, so each removes its listeners when it finishes and
 * the second sets its own starting theme.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { getPglite } from "../db/database";
import { useTestDatabase } from "../db/testing/test-database";
import { fakeWindow, trustedWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import { deliverTheme } from "../windows/app-theme-windows";
import { readAppPreferences, saveAppPreferences } from "./app-preferences";
import { getAppTheme, initializeAppTheme, onAppThemeChanged, setAppTheme } from "./app-theme";

useTestDatabase();

it("stores a theme and tells every trusted window, also those after a broken one", async () => {
  const log = loggedErrors();
  // The broken window comes first in the delivery below, so the message that reaches `about`
  // proves that the loop went on after the throw.
  const [broken, about, stranger] = [trustedWindow("main"), trustedWindow("about"), fakeWindow()];
  broken.webContents.send.mockImplementation(() => {
    throw new Error("Render frame was disposed");
  });
  onTestFinished(onAppThemeChanged((theme) => deliverTheme(theme, [broken, stranger, about])));

  await setAppTheme("candy");
  expect([getAppTheme(), (await readAppPreferences())?.theme]).toEqual(["candy", "candy"]);
  expect(about.webContents.send.mock.calls).toEqual([["app-theme-changed", "candy"]]);
  expect(stranger.webContents.send).not.toHaveBeenCalled();
  expect(log[0]).toContain("[theme] Could not update a window after saving the theme.");
});

it("keeps its theme, and tells nobody, when another can't be loaded or stored", async () => {
  const listener = vi.fn();
  onTestFinished(onAppThemeChanged(listener));
  // The first test leaves "candy" in memory; storing and loading "stability" gives this one a
  // known theme to keep.
  await saveAppPreferences({ theme: "stability" });
  await initializeAppTheme();

  await expect(setAppTheme("neon")).rejects.toThrow("Invalid application theme.");
  // Raw SQL gets a value into the row that `setAppTheme` would have refused.
  await getPglite().exec("UPDATE app_preferences SET theme = 'neon'");
  await expect(initializeAppTheme()).rejects.toThrow("Invalid application theme preference.");
  await getPglite().exec("DELETE FROM app_preferences");
  // "candy" is valid, so this failure comes from the update matching no row, before the current
  // theme is assigned.
  await expect(setAppTheme("candy")).rejects.toThrow("Application theme preference is missing.");
  expect(getAppTheme()).toBe("stability");
  expect(listener).not.toHaveBeenCalled();
});
