/*
 * Exercises the settings page while answers from its API are held back at chosen moments. Both
 * tests intercept the settings request and use pairs of deferred promises: one reports that the
 * request has got so far, the other releases it. Between the two, the tests change a switch or
 * probe what still reacts during a move. The first test also restarts the app to see that the
 * choices last.
 */
import { expect, it } from "vitest";
import { deferred } from "../../main/frame/waiting";
import { launch } from "../rig/launch";
import { hasFocus, tabTo, visit } from "../rig/pages";
import { temporaryFolder } from "../setup/temporary-folder";

it("keeps a switch where it was put while a slow answer arrives, and after a kill", async () => {
  const app = await launch();
  const page = await visit(app, "/");
  // Looked up on each call because the app is restarted below, and the rail must then be sought in
  // the current main window.
  const rail = () => app.mainWindow.getByRole("navigation", { name: "Main" });
  await rail().getByRole("link", { name: "Samples" }).waitFor();

  // The read with which Settings opens is answered before the change, and delivered after it.
  const [answered, changed] = [deferred(), deferred()];
  await page.route(
    "**/api/settings",
    async (route) => {
      const response = await route.fetch();
      answered.resolve();
      await changed.promise;
      await route.fulfill({ response });
    },
    { times: 1 },
  );
  await rail().getByRole("link", { name: "Settings" }).press("Enter");
  // Without this wait the switch could be flipped before the host answers, and the held answer
  // would no longer be out of date.
  await answered.promise;

  const instruments = page.getByRole("switch", { name: "Enable Instruments" });
  await tabTo(instruments);
  await page.keyboard.press("Space");
  await rail().getByRole("link", { name: "Instruments" }).waitFor();
  // Listening starts before the old answer is released, since a request sent at once would
  // otherwise be missed.
  const askedAgain = page.waitForRequest("**/api/settings");
  changed.resolve();
  await (await askedAgain).response();
  // The late answer still describes the time before the change. Taking it at face value would turn
  // the switch off again, and redrawing the control could lose the focus.
  expect([await instruments.isChecked(), await hasFocus(instruments)]).toEqual([true, true]);

  await page.keyboard.press("Tab");
  await page.keyboard.press("Space");
  await page.getByRole("heading", { name: "Google API Key" }).waitFor();

  await app.kill();
  await app.start();
  await visit(app, "/settings");
  await rail().getByRole("link", { name: "Instruments" }).waitFor();
  await app.mainWindow.getByRole("heading", { name: "Stability API Key" }).waitFor();
});

it("forgets a dismissed picker, and lets nothing but the dialog react during a move", async () => {
  const app = await launch();
  const page = await visit(app, "/settings");
  const models = page.getByRole("region", { name: "Model storage" });
  const changeLocation = models.getByRole("button", { name: "Change location" });
  const dialog = page.getByRole("dialog");
  await expect.poll(() => changeLocation.isEnabled()).toBe(true);

  await changeLocation.press("Enter");
  await app.pickPath(null);
  await dialog.waitFor({ state: "detached" });
  await expect.poll(() => hasFocus(changeLocation)).toBe(true);
  // A dismissed picker must leave no further button in the section, only the one that opened it.
  expect(await models.getByRole("button").allTextContents()).toEqual(["Change location"]);

  // A move lasts until the page has read the new place, so holding that answer holds the move.
  const [asked, looked] = [deferred(), deferred()];
  // This route has no limit, so each settings read waits here until the move is released, and
  // later ones pass straight through.
  await page.route("**/api/settings", async (route) => {
    asked.resolve();
    await looked.promise;
    await route.fallback();
  });
  const drive = temporaryFolder();
  await changeLocation.press("Enter");
  await app.pickPath(drive);
  await asked.promise;

  // Escape must not close the dialog while the move is held, so its text has to be there still.
  await page.keyboard.press("Escape");
  expect(await dialog.innerText()).toContain("Keep both drives connected");
  expect(await page.locator("[inert] main").count()).toBe(1);
  const isOn = async (item: string) => (await app.menuItem("File", item)).isEnabled();
  // The menu lies outside the page, where inert has no effect, so its items are checked
  // separately: New Sample is off while Close stays available.
  expect([await isOn("New Sample"), await isOn("Close")]).toEqual([false, true]);
  await page.keyboard.press("F10");

  looked.resolve();
  await dialog.getByText("Model location updated").waitFor();
  // The same key that did nothing during the move now dismisses the dialog, and the menu item
  // comes back.
  await page.keyboard.press("Escape");
  await models.getByText(drive).waitFor();
  await expect.poll(() => isOn("New Sample")).toBe(true);
});
