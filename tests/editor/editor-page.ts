import type { Page } from "playwright-core";
import type { ProjectSummary } from "../../renderer/api/generated-audio-views";
import type { Application } from "../rig/application";
import { visit } from "../rig/pages";

export const handle = (page: Page, edge: "left" | "right") =>
  page.locator(`[data-boundary-edge=${edge}]`);

export const clock = (page: Page) => page.getByLabel("Playback position");

/** Opens the sample with this title, and answers its path in the API. */
export async function openSample(app: Application, title: string) {
  const { samples } = await app.api.get<{ samples: ProjectSummary[] }>("/api/samples");
  const id = samples.find((sample) => sample.title === title)?.id;
  await visit(app, `/samples/${id}/editor`);
  return `/api/samples/${id}`;
}

/** Drags a handle by a share of the whole audio's width, and keeps the button down. */
export async function holdAndDrag(page: Page, edge: "left" | "right", share: number) {
  await handle(page, edge).hover();
  const [grip, view] = await Promise.all([
    handle(page, edge).boundingBox(),
    page.locator("[data-slot=timeline]").boundingBox(),
  ]);
  if (!grip || !view) throw new Error("The editor is not on screen.");
  await page.mouse.down();
  const x = grip.x + grip.width / 2 + share * view.width;
  await page.mouse.move(x, grip.y + grip.height / 2, { steps: 4 });
}

export async function drag(page: Page, edge: "left" | "right", share: number) {
  await holdAndDrag(page, edge, share);
  await page.mouse.up();
}

/** Takes a handle by keyboard, presses these keys, and commits. */
export async function nudge(page: Page, edge: "left" | "right", ...keys: string[]) {
  await handle(page, edge).focus();
  for (const key of ["Enter", ...keys, "Enter"]) await page.keyboard.press(key);
}
