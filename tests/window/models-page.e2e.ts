import { expect, it } from "vitest";
import { launchWithHub } from "../rig/model-hub";
import { visit } from "../rig/pages";

it("deletes a model, and downloads it again after a cancelled and a failed try", async () => {
  const { app, hub } = await launchWithHub();
  const page = await visit(app, "/models");
  const dialog = page.getByRole("dialog");
  const press = (name: string) => dialog.getByRole("button", { name, exact: true }).click();
  const shows = (text: string | RegExp) =>
    dialog.locator("[data-slot=badge]").getByText(text).waitFor();

  await page.getByRole("button", { name: /Installed.*Medium/ }).click();
  await press("Delete");
  await press("Confirm delete");
  await shows("Available");

  hub.fault = { stallAfterBytes: 10 };
  await press("Download");
  await shows(/^Downloading/);
  await press("Cancel download");
  await shows("Available");

  hub.fault = { refuse: 403 };
  await press("Retry download");
  await shows("Failed");

  hub.fault = {};
  await press("Retry download");
  await shows("Installed");
  expect(await app.api.get("/api/models/stable-audio-3-medium")).toMatchObject({ installed: true });
});
