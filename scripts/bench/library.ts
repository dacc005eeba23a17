// A library page with 2,000 items: how soon it can be played, and what it costs while it rests.
import { setTimeout as delay } from "node:timers/promises";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { sine, waveOf } from "../../tests/rig/library-seeder";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { fillWithSamples } from "./support/library-of-years";
import { median, printCount, printRatio } from "./support/measure";
import { countActivity } from "./support/page-activity";

const ROUNDS = 3;
/** Some refreshes long. */
const SILENCE_MS = 7000;

/**
 * Evaluated in the page. The observer is in place before the click, so it can't miss the first
 * canvas in an article. Later changes call `resolve` again, which has no effect on a settled
 * promise.
 */
const UNTIL_PLAYABLE = `new Promise((resolve) => {
  const startedAt = performance.now();
  new MutationObserver(() => {
    if (document.querySelector("article canvas")) resolve(performance.now() - startedAt);
  }).observe(document.body, { subtree: true, childList: true });
  document.querySelector("a[href='/samples']").click();
})`;

await buildApplication();
const few = new Application(await setUpHome());
const many = new Application(await setUpHome());
try {
  await startWith(few, 50);
  await startWith(many, 2000);
  const page = many.mainWindow;
  const takeActivity = await countActivity(page);

  const times = { few: [] as number[], many: [] as number[] };
  // The two libraries take turns, so a slow spell of the machine tends to hit both.
  for (let round = 0; round < ROUNDS; round++) {
    times.few.push(await timeUntilPlayable(few));
    times.many.push(await timeUntilPlayable(many));
  }
  printRatio(
    "The first card of 2,000 against that of 50",
    median(times.many),
    median(times.few),
    3,
  );

  await delay(3000);
  // The zeros demanded below would prove nothing if the counter were dead, so the renders of the
  // visits so far must have shown up. The call also starts the count afresh for the silence.
  if ((await takeActivity()).renders === 0) throw new Error("Renders are not being counted.");
  let listsSent = 0;
  page.on("response", (response) => {
    // `ok()` holds for the 2xx statuses, so a refresh that is answered with 304 doesn't count as a
    // list sent.
    if (response.ok() && new URL(response.url()).pathname === "/api/samples") listsSent++;
  });
  await delay(SILENCE_MS);
  const silent = await takeActivity();
  printCount("Lists sent in silence", listsSent, 0);
  printCount("Renders in silence", silent.renders, 0);
  printCount("Changes to the document in silence", silent.mutations, 0);
  printCount("Animation frames in silence", silent.frames, 0);

  await page.getByRole("button", { name: "Play Take", exact: true }).click();
  // Repeating keeps the short sound going, since a take of 0.5 would be over before the measured
  // three seconds begin.
  await page.getByRole("button", { name: "Repeat preview" }).click();
  await delay(2000);
  // Drops the renders that the two clicks caused.
  await takeActivity();
  await delay(3000);
  printCount("Renders while a sound plays", (await takeActivity()).renders, 0);
} finally {
  await Promise.all([few.dispose(), many.dispose()]);
}

async function startWith(app: Application, length: number) {
  const audio = waveOf(0.5, (time) => sine(440, time));
  // The library is filled before the application starts. Both windows then get the same size, so
  // the layout gives neither an advantage.
  await fillWithSamples(app, length, audio);
  await (await app.start()).mainWindow.setViewportSize({ width: 1440, height: 900 });
}

async function timeUntilPlayable(app: Application) {
  const page = await visit(app, "/");
  // `UNTIL_PLAYABLE` clicks this link without a check, so it has to be there first.
  await page.getByRole("link", { name: "Samples", exact: true }).waitFor();
  return page.evaluate<number>(UNTIL_PLAYABLE);
}
