// Each instrument's window untouched, first paused and then playing: what does the page do?
import { setTimeout as delay } from "node:timers/promises";
import { INSTRUMENT_IDS } from "../../shared/instruments";
import { play, withInstrument } from "./support/instrument-window";
import { printCount } from "./support/measure";

const IDLE_MS = 2000;
const SETTLING_MS = 1500;

for (const id of INSTRUMENT_IDS) {
  await withInstrument(id, async ({ page, takeActivity }) => {
    async function idle() {
      // Lets the aftermath of opening the window or of pressing play die down, then throws that
      // activity away, so the returned counts cover just the `IDLE_MS` that follow.
      await delay(SETTLING_MS);
      await takeActivity();
      await delay(IDLE_MS);
      return takeActivity();
    }
    const paused = await idle();
    printCount(`${id}, paused: renders`, paused.renders, 0);
    printCount(`${id}, paused: frames`, paused.frames, 0);
    await play(page);
    // While it plays, renders alone are held to zero; frames aren't printed.
    printCount(`${id}, playing: renders`, (await idle()).renders, 0);
  });
}
