// What a keystroke in the prompt costs, with the composer at its fullest and at its emptiest.

import type { Page } from "playwright-core";
import { EMPTY_SONG_FORM, presetDraftFromForm } from "../../renderer/composers/songs/song-form";
import { DRAFTS } from "../../renderer/composers/testing/drafts";
import type { SongOptionsView } from "../../shared/kinds/song-views";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { median, printCount, printRatio } from "./support/measure";

const PRESET_COUNT = 300;
const ROUNDS = 5;
const KEYSTROKES = 400;

await buildApplication();
/**
 * Two applications with a home each. The presets go to `fullest` alone, so `emptiest` stays the
 * measure of an empty composer.
 */
const [emptiest, fullest] = [await start(), await start()];
try {
  const options = await fullest.api.get<SongOptionsView>("/api/songs/options");
  await measure("sample", "/samples", DRAFTS.sample);
  await measure("song", "/songs", presetDraftFromForm(options, EMPTY_SONG_FORM, ""));
} finally {
  await Promise.all([emptiest.dispose(), fullest.dispose()]);
}

async function measure(kind: string, path: string, draft: object | null) {
  for (let number = 1; number <= PRESET_COUNT; number++) {
    // `mode` comes after the spread and so replaces the draft's own. Spreading a null draft adds
    // nothing.
    const preset = { name: `Preset ${number}`, draft: { ...draft, mode: "advanced" } };
    await fullest.api.post(`/api${path}/presets`, preset);
  }
  const simple = await visit(emptiest, `${path}/create`);
  const advanced = await visit(fullest, `${path}/create`);
  await simple.getByRole("combobox", { name: "Model" }).waitFor();
  await advanced.getByRole("combobox", { name: "Saved preset" }).click();
  // Without `exact`, the name would also match Preset 10, Preset 100 and others, and the click
  // would fail.
  await advanced.getByRole("option", { name: "Preset 1", exact: true }).click();
  // A list that is still closing would add its own rendering to the first keystrokes.
  await advanced.getByRole("listbox").waitFor({ state: "detached" });

  let requests = 0;
  // Listened to from here on, so that the requests which loaded the page and the preset are not
  // taken for those of typing.
  advanced.on("request", (request) => {
    if (/\/api\/(models|samples|songs)/.test(request.url())) requests++;
  });
  const times = { simple: [] as number[], advanced: [] as number[] };
  // The two pages take turns, so that a slow spell of the machine falls on both, and the median
  // drops a single bad round.
  for (let round = 0; round < ROUNDS; round++) {
    times.simple.push(await keystrokeMs(simple, kind));
    times.advanced.push(await keystrokeMs(advanced, kind));
  }
  const what = `A keystroke in a ${kind}'s advanced mode with ${PRESET_COUNT} presets`;
  printRatio(what, median(times.advanced), median(times.simple), 1.5);
  printCount(`Requests while typing a ${kind}'s prompt`, requests, 0);
}

async function start() {
  return new Application(await setUpHome()).start();
}

/** Timed in the page, from the input event through React's render to the new layout. */
function keystrokeMs(page: Page, kind: string) {
  // React keeps track of a field's value through a property on the element itself. The prototype's
  // setter goes past that, so React sees a change when the input event comes; a plain assignment
  // would pass unnoticed. Reading `offsetHeight` forces the layout within the measured time. The
  // text has 46 characters, so key 45 writes it whole and key 46 starts again with one letter.
  // Thus each key changes the value.
  return page.evaluate<number>(`(() => {
    const prompt = document.getElementById("${kind}-prompt");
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
