// Six nodes and the listener in flight for five seconds, while the music plays.
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "playwright-core";
import { play, withInstrument } from "./support/instrument-window";
import { printCount, printRatio } from "./support/measure";

const FLIGHT_SECONDS = 5;

await withInstrument("collider", async ({ page, takeActivity }) => {
  const browser = await page.context().newCDPSession(page);
  const heapKiB = async () => {
    // Collected first, so that the size is of what is still in use and not of garbage that happens
    // to wait.
    await browser.send("HeapProfiler.collectGarbage");
    return Math.round((await browser.send("Runtime.getHeapUsage")).usedSize / 1024);
  };

  for (let added = 0; added < 3; added++) {
    await page.getByRole("button", { name: "Add text prompt" }).click();
    await page.getByRole("textbox").press("Enter");
  }
  // Counted before the music plays and anything moves. This is what the machine's display gives at
  // best, and the later count is held against it.
  const emptyFrames = await countFrames(page);
  await play(page);

  // Thrown while time stands still, so that each is where the hand reaches for it.
  const motion = page.getByRole("slider", { name: "Motion" });
  await motion.press("Home");
  for (const [index, body] of (
    await page.locator("[data-collider-surface-control]").all()
  ).entries()) {
    // A body without a box counts as lying at 0, 0.
    const { x = 0, y = 0 } = (await body.boundingBox()) ?? {};
    const startedAt = Date.now() / 1000;
    // A throw is a press, a move of 10 px and a release 10 px further. The given timestamps lie 10
    // ms apart, so the speed is 1 px per millisecond however slowly the events are sent. The index
    // serves as an angle in radians: body 0 flies straight to the right, the others each in
    // another direction.
    for (const [step, type] of (
      ["mousePressed", "mouseMoved", "mouseReleased"] as const
    ).entries()) {
      await browser.send("Input.dispatchMouseEvent", {
        type,
        button: "left",
        x: x + 24 + step * 10 * Math.cos(index),
        y: y + 24 + step * 10 * Math.sin(index),
        timestamp: startedAt + 0.01 * step,
      });
    }
  }
  await motion.press("End");
  // Gives the throws and the change of the slider time to settle before the counting starts.
  await delay(3000);

  const requests = { "blend-weights": 0, surface: 0 };
  const heapBefore = await heapKiB();
  // The answer is dropped, because the call is there to leave out the renders up to now.
  await takeActivity();
  page.on("request", (request) => {
    const route = request.url().split("/").at(-1);
    if (route === "blend-weights" || route === "surface") requests[route]++;
  });
  const startedAt = performance.now();
  const frames = await countFrames(page);
  // Rounded up, so that a part of a second has its full allowance: 5.02 s count as 6 and allow 60
  // blends and 6 saves.
  const seconds = Math.ceil((performance.now() - startedAt) / 1000);
  // If nothing moved, the low counts below would pass without having tested anything.
  if (requests.surface === 0) throw new Error("Nothing flew.");

  printRatio("Frames lost, of an empty loop's", emptyFrames - frames, emptyFrames, 0.1, "frames");
  printCount("Blends", requests["blend-weights"], 10 * seconds);
  printCount("Saves", requests.surface, seconds);
  printCount("Renders", (await takeActivity()).renders, 0);
  printCount("Growth of the heap in KiB", (await heapKiB()) - heapBefore, 256);
});

function countFrames(page: Page) {
  return page.evaluate<number>(`(async () => {
    const end = performance.now() + ${FLIGHT_SECONDS * 1000};
    let frames = 0;
    while ((await new Promise(requestAnimationFrame)) < end) frames++;
    return frames;
  })()`);
}
