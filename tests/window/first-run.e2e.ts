import type { Locator } from "playwright-core";
import { expect, it } from "vitest";
import { launchWithHub } from "../rig/model-hub";
import { hasFocus, tabTo } from "../rig/pages";
import { temporaryFolder } from "../setup/temporary-folder";

async function press(control: Locator, key = "Enter") {
  await expect.poll(() => control.isEnabled()).toBe(true);
  await tabTo(control);
  await control.page().keyboard.press(key);
}

it("leads from a fresh profile to a window of one's own, by keyboard alone", async () => {
  const { app, hub } = await launchWithHub({ home: "fresh" });
  const page = app.mainWindow;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const heading = (name: string) => page.getByRole("heading", { name, level: 1 }).waitFor();

  await page.getByText("This build has stand-ins for these models").waitFor();
  await press(button("Continue"));
  await press(page.getByRole("switch", { name: "Share anonymous usage" }), "Space");
  await page.getByRole("switch", { name: "Share anonymous usage", checked: false }).waitFor();
  await press(button("Continue"));
  await heading("Model access");
  await press(button("Back"));
  await heading("Notifications and privacy");
  await press(button("Continue"));

  hub.fault = { stallAfterBytes: 1000 };
  await press(button("Download and continue"));
  await page.getByRole("progressbar", { name: "Setup progress" }).waitFor();
  await press(button("Cancel setup"));
  hub.fault = { refuse: 403 };
  await press(button("Retry setup"));
  await page.getByRole("alert").filter({ hasText: "Hugging Face" }).waitFor();
  hub.fault = {};
  await press(button("Retry setup"));
  await page.waitForURL("**/songs");
  await expect.poll(() => page.locator("main :focus").count()).toBe(1);

  await press(page.getByRole("link", { name: "Settings" }));
  await heading("Settings");
  await page.keyboard.press("Tab");
  expect(await hasFocus(page.getByRole("link", { name: "General" }))).toBe(true);

  const library = page.getByRole("region", { name: "Library" });
  const changeLocation = library.getByRole("button", { name: "Change location" });
  const drive = temporaryFolder();
  await press(changeLocation);
  await app.pickPath(drive);
  await press(button("Done"));
  await library.getByText(drive).waitFor();
  await expect.poll(() => hasFocus(changeLocation)).toBe(true);

  await press(page.getByRole("radio", { name: "Glow" }), "ArrowRight");
  await page.getByRole("radio", { name: "Stability AI", checked: true }).waitFor();
  await press(page.getByRole("radio", { name: "System" }), "ArrowLeft");
  await page.locator("html.dark[data-app-theme=stability]").waitFor();

  await page.keyboard.press("ControlOrMeta+w").catch(() => {});
  await expect.poll(() => page.isClosed()).toBe(true);
  await app.quit();

  await app.start();
  await app.mainWindow.locator("html.dark[data-app-theme=stability] nav").waitFor();
  expect(await app.api.get("/api/settings")).toMatchObject({
    analyticsEnabled: false,
    libraryStorage: { preference: "custom" },
  });
});
