import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { launch } from "../rig/launch";
import { launchWithHub } from "../rig/model-hub";
import { doubleClick, visit } from "../rig/pages";

async function startSetup(page: Page) {
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  // A double click doesn't pass over the next step.
  await doubleClick(button("Continue"));
  await page.getByRole("heading", { name: "Notifications and privacy" }).waitFor();
  await button("Continue").click();
  await button("Download and continue").click();
}

/** Until the returned function is called, no request of the page reaches the host. */
async function cutOff(page: Page) {
  await page.route("**/api/**", (route) => route.abort("connectionrefused"));
  return () => page.unrouteAll();
}

it("leads back to setup after a kill in mid-download, and finishes it", async () => {
  const { app, hub } = await launchWithHub({ home: "fresh" });
  hub.fault = { stallAfterBytes: 1000 };
  await startSetup(app.mainWindow);
  await app.mainWindow.getByText("Download speed").waitFor();
  await app.kill();

  hub.fault = {};
  await app.start();
  await startSetup(app.mainWindow);
  await app.mainWindow.waitForURL("**/songs");
});

it("keeps a switch in its place while the host is away, and has its settings back after", async () => {
  const app = await launch();
  await app.api.patch("/api/settings", { instrumentsEnabled: true });
  const page = await visit(app, "/settings");
  const instrumentsLink = page.getByRole("link", { name: "Instruments" });
  await instrumentsLink.waitFor();

  const reconnect = await cutOff(page);
  const autoplay = page.getByRole("switch", { name: "Autoplay completed generations" });
  const place = await autoplay.boundingBox();
  await autoplay.click();
  await page.getByRole("alert").first().waitFor();
  expect([await autoplay.isChecked(), await autoplay.boundingBox()]).toEqual([true, place]);

  // Home never asks for the settings itself.
  await page.goto(app.api.session.baseUrl);
  await page.getByText("Could not reach setup.").waitFor();
  await reconnect();
  await page.getByRole("button", { name: "Retry" }).click();
  await instrumentsLink.waitFor();
  expect(await page.locator("[role=alert], [role$=dialog], [data-sonner-toast]").count()).toBe(0);
});
