// The longest task while a word is typed into the full report, against showing that report at all.
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { median, printRatio } from "./support/measure";

const ROUNDS = 3;

await buildApplication();
const app = await new Application(await setUpHome()).start();
try {
  const [showing, typing]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    const page = await visit(app, "/licenses");
    // A message that is always on its way arrives late by the length of the task before it.
    await page.evaluate(`{
      const { port1, port2 } = new MessageChannel();
      let last = performance.now();
      window.longestMs = 0;
      port1.onmessage = () => {
        longestMs = Math.max(longestMs, -last + (last = performance.now()));
        port2.postMessage(0);
      };
      port2.postMessage(0);
    }`);
    const longestTaskMs = async () => {
      await page.waitForTimeout(700);
      return page.evaluate<number>("[longestMs, longestMs = 0][0]");
    };
    const [report, field] = [page.locator("nav button").last(), page.locator("input")];
    await field.focus();
    await longestTaskMs();
    await report.dispatchEvent("click");
    showing.push(await longestTaskMs());
    await page.keyboard.type("express", { delay: 200 });
    typing.push(await longestTaskMs());
    // A word with too many matches is only counted, which costs next to nothing.
    await page.locator("mark").first().waitFor();
  }
  printRatio("The longest task of a search", median(typing), median(showing), 2);
} finally {
  await app.dispose();
}
