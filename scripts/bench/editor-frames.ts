// What a frame of dragging and of scrolling costs at the finest zoom, and what playing renders.
import { handle, holdAndDrag, openSample } from "../../tests/editor/editor-page";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { seedLibrary, sine, waveOf } from "../../tests/rig/library-seeder";
import { buildApplication } from "../build/steps.mjs";
import { printCount, printRatio } from "./support/measure";
import { countActivity } from "./support/page-activity";

const FRAMES = 60;

await buildApplication();
const app = new Application(await setUpHome());
try {
  // A tone of 440 Hz whose loudness follows a slow wave of 1.3 Hz, so that the drawn waveform
  // rises and falls instead of being one even block.
  const swell = (time: number) => sine(440, time) * sine(1.3, time);
  await seedLibrary(app, [
    { title: "Long", audio: waveOf(380, swell) },
    { title: "Short", audio: waveOf(4, swell) },
  ]);
  const page = (await app.start()).mainWindow;
  const takeActivity = await countActivity(page);
  const session = await page.context().newCDPSession(page);
  // Thread ticks count the processor time of the page's thread, so waiting for the next frame does
  // not weigh on the figure.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });

  async function busyMs() {
    const { metrics } = await session.send("Performance.getMetrics");
    // The metric is a running total in seconds. If it is missing, NaN comes out and not a 0 that
    // would look like no work.
    return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
  }
  // The cost is the growth of the total shared among the frames: 120 ms over 60 steps are 2 ms
  // each.
  async function frameMs(step: (frame: number) => Promise<unknown>) {
    const before = await busyMs();
    for (let frame = 0; frame < FRAMES; frame++) await step(frame);
    return ((await busyMs()) - before) / FRAMES;
  }
  async function measure(title: string) {
    await openSample(app, title);
    await handle(page, "left").waitFor();
    const zoomIn = page.getByRole("button", { name: "Zoom in" });
    // The button is disabled at the finest zoom, and that alone ends the loop.
    while (await zoomIn.isEnabled()) await zoomIn.dispatchEvent("click");

    await page.keyboard.down("Alt");
    await holdAndDrag(page, "left", 0.1);
    // The mouse button is still down from `holdAndDrag`. The pointer goes from x = 300 to 477 in
    // steps of 3 px, so that no frame finds it where it was.
    const drag = await frameMs((frame) => page.mouse.move(300 + 3 * frame, 200));
    await page.mouse.up();
    await page.keyboard.up("Alt");
    // The script's last value is a promise, which `evaluate` awaits. So one scroll of 60 px falls
    // to a frame, where several without a wait could merge into one.
    const scroll = await frameMs(() =>
      page.evaluate(`document.querySelector("[data-slot=timeline]").scrollLeft += 60;
        new Promise(requestAnimationFrame)`),
    );
    return { drag, scroll };
  }

  // The long sample has to come last, because the canvas and the playing below are measured on the
  // page it leaves open.
  const [short, long] = [await measure("Short"), await measure("Long")];
  printRatio("A frame of dragging, 380 s against 4 s", long.drag, short.drag, 2);
  printRatio("A frame of scrolling, 380 s against 4 s", long.scroll, short.scroll, 2);
  const { canvas, view } = await page.locator("[data-slot=timeline]").evaluate((timeline) => ({
    canvas: timeline.querySelector("canvas")?.clientWidth ?? Number.NaN,
    view: timeline.clientWidth,
  }));
  printRatio("The canvas against the view", canvas, view, 3, "px");

  await page.keyboard.press("Space");
  await page.getByRole("button", { name: "Pause playback", disabled: false }).waitFor();
  // Drops what was counted up to here, so that opening, dragging and the start of playback are
  // left out.
  await takeActivity();
  await page.waitForTimeout(2000);
  printCount("Renders in two seconds of playing", (await takeActivity()).renders, 0);
} finally {
  await app.dispose();
}
