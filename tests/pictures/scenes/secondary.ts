import type { Page } from "playwright-core";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";

// Each page at the smallest size of its own window.
const ABOUT = { width: 560, height: 600 };
const FEEDBACK = { width: 560, height: 620 };
const READER = { width: 760, height: 560 };

export const SECONDARY_SCENES: Scene[] = [
  scene("about", ABOUT),
  scene("feedback", FEEDBACK, async (page) => {
    await sendFeedback(page);
    await page.getByRole("alert").waitFor();
  }),
  scene("feedback-sent", FEEDBACK, async (page) => {
    await page.route("**/api/feedback", (route) => route.fulfill({ json: {} }));
    await sendFeedback(page);
    await page.getByText("Send Another").waitFor();
  }),
  scene("licenses", READER),
  scene("licenses-search", READER, async (page) => {
    await page.getByRole("button", { name: "Node.js packages" }).click();
    await page.getByRole("searchbox").fill("express");
  }),
  scene("documentation", { width: 1000, height: 1900 }),
  scene("documentation-keys", READER, (page) =>
    page.getByRole("button", { name: "Keyboard Shortcuts" }).click(),
  ),
];

function scene(name: string, size: Scene["size"], act?: (page: Page) => Promise<void>): Scene {
  return {
    name: `secondary-${name}`,
    size,
    async show(app) {
      const page = await visit(app, `/${name.split("-")[0]}`);
      await act?.(page);
    },
  };
}

async function sendFeedback(page: Page) {
  await page.getByRole("combobox").press("f");
  await page.getByLabel("Comment").fill("Could a loop keep its trim when I change its tempo?");
  await page.getByRole("button", { name: "Send Feedback" }).click();
}
