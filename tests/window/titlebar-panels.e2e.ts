/*
 * Follows generations and notifications through the panels opened from the main window's buttons.
 * The sidecar is scripted to stall or fail, which holds a job in the state under test, and the
 * panel's own buttons then move it on. The first test starts from a sample, the second posts
 * straight to the API so that no item owns the result.
 */
import { expect, it } from "vitest";
import { requestSample } from "../rig/generations";
import { launch } from "../rig/launch";
import { scriptSidecar } from "../rig/sidecar-script";

it("shows a running generation from any page, stops it, and opens its item", async () => {
  const app = await launch();
  const page = app.mainWindow;
  // The script has to be in place before the sample is requested. A stalled job stays running, so
  // Stop cannot come too late.
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  await requestSample(app);

  await page.getByRole("button", { name: "Open recent generations" }).click();
  const panel = page.getByRole("dialog", { name: "Recent generations" });
  await panel.getByText(/^Running · \d+%$/).waitFor();
  await panel.getByRole("button", { name: "Stop" }).click();
  await panel.getByText("Cancelled").waitFor();
  // Stopping changes the existing row to cancelled; it neither removes it nor adds another.
  expect(await panel.getByRole("listitem").count()).toBe(1);

  await panel.getByRole("link", { name: /^Open sample / }).click();
  await page.waitForURL(/\/samples\/.+\/editor\?variation=/);
  await panel.waitFor({ state: "detached" });
});

it("retries, plays and deletes a generation that belongs to no item, and clears notices", async () => {
  const app = await launch();
  const page = app.mainWindow;
  scriptSidecar(app, { jobs: [{ fail: { code: "out_of_memory", message: "No room." } }] });
  await app.api.post("/api/inference", {
    kind: "stable-audio",
    modelId: "stable-audio-3-medium",
    prompt: "bells",
    seconds: 20,
  });

  // Each of these buttons goes away with its action.
  const expectFocusInPanel = () =>
    expect.poll(() => page.locator("[role=dialog]:focus-within").count()).toBe(1);

  await page.getByRole("button", { name: "Open recent generations" }).click();
  await page.getByText("Failed", { exact: true }).waitFor();
  // The failing script is replaced before Retry is pressed, so the second attempt is not told to
  // fail.
  scriptSidecar(app, {});
  await page.getByRole("button", { name: "Retry", exact: true }).click();
  await page.getByRole("button", { name: "Play bells" }).click();
  const playedSeconds = () =>
    page.locator("li audio").evaluate((audio: HTMLAudioElement) => audio.currentTime);
  // The position moves past 0 only once playback has really begun, which a changed button alone
  // would not show.
  await expect.poll(playedSeconds).toBeGreaterThan(0);
  // When a focused button is removed, the browser drops focus to the body and the selector matches
  // nothing. The panel has to take the focus itself, hence the polling.
  await expectFocusInPanel();

  await page.getByRole("button", { name: "Delete bells" }).click();
  await page.getByRole("button", { name: "Delete generation" }).click();
  await page.getByRole("button", { name: "Play bells" }).waitFor({ state: "detached" });
  // The player must go along with its row, or a deleted sound could play on.
  expect(await page.locator("li audio").count()).toBe(0);
  await expectFocusInPanel();

  await app.api.post("/api/notifications", {
    level: "warning",
    title: "Low on room",
    message: "Soon.",
  });
  await page.getByRole("button", { name: "Open notifications" }).click();
  await page.getByText("Low on room").waitFor();
  await page.getByRole("button", { name: "Clear all" }).click();
  await page.getByText("No notifications yet.").waitFor();
  await expectFocusInPanel();
  // Clearing has to reach the host as well; an emptied panel alone would still leave the notice in
  // this answer.
  expect(await app.api.get("/api/notifications")).toEqual({ notifications: [] });
});
