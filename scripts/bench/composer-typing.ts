// What a keystroke in the prompt costs, with the composer at its fullest and at its emptiest.
import type { Page } from "playwright-core";
import { DRAFTS } from "../../renderer/composers/testing/drafts";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { median, printRatio } from "./support/measure";

const PRESET_COUNT = 300;
const ROUNDS = 9;
const KEYSTROKES = 400;

await buildApplication();
const [emptiest, fullest] = [await start(), await start()];
try {
  for (let number = 1; number <= PRESET_COUNT; number++) {
    const preset = { name: `Preset ${number}`, draft: { ...DRAFTS.sample, mode: "advanced" } };
    await fullest.api.post("/api/samples/presets", preset);
  }
  const simple = await visit(emptiest, "/samples/create");
  const advanced = await visit(fullest, "/samples/create");
  await simple.getByRole("combobox", { name: "Model" }).waitFor();
  await advanced.getByRole("combobox", { name: "Saved preset" }).click();
  await advanced.getByRole("option", { name: "Preset 1", exact: true }).click();
  await advanced.getByRole("listbox").waitFor({ state: "detached" });

  let requests = 0;
  advanced.on("request", (request) => {
    if (/\/api\/(models|samples)/.test(request.url())) requests++;
  });
  const times = { simple: [] as number[], advanced: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    times.simple.push(await keystrokeMs(simple));
    times.advanced.push(await keystrokeMs(advanced));
  }
  const what = `A keystroke in advanced mode with ${PRESET_COUNT} presets`;
  printRatio(what, median(times.advanced), median(times.simple), 1.5);
  console.info(`Requests while typing: ${requests}`);
} finally {
  await Promise.all([emptiest.dispose(), fullest.dispose()]);
}

async function start() {
  return new Application(await setUpHome()).start();
}

/** Timed in the page, from the input event through React's render to the new layout. */
function keystrokeMs(page: Page) {
  return page.evaluate<number>(`(() => {
    const prompt = document.getElementById("sample-prompt");
    const setValue = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value").set;
    const text = "a dusty, swung drum break recorded to cassette";
    const startedAt = performance.now();
    for (let key = 0; key < ${KEYSTROKES}; key++) {
      setValue.call(prompt, text.slice(0, 1 + (key % text.length)));
      prompt.dispatchEvent(new Event("input", { bubbles: true }));
      prompt.offsetHeight;
    }
    return (performance.now() - startedAt) / ${KEYSTROKES};
  })()`);
}
