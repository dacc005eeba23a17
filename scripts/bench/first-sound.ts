// From the click on a card to the first sound of the longest file, and what five of them leave behind.
import { variationAssetPath } from "../../renderer/api/variation-assets";
import { API_AUTH_HEADER } from "../../shared/api";
import type { SampleProjectSummary } from "../../shared/kinds/generated-audio-views";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { seedLibrary, sine, waveOf } from "../../tests/rig/library-seeder";
import { listenTo } from "../../tests/rig/listener";
import { visit } from "../../tests/rig/pages";
import { buildApplication } from "../build/steps.mjs";
import { countDecodedAudio } from "./support/decoded-audio";
import { median, printCount, printRatio } from "./support/measure";

const FILE_COUNT = 5;

/**
 * Runs inside the page as an init script. The outer braces keep `until`, `timed` and the context
 * private, so later evaluations reach just the two functions put on `window`. `timed` starts its
 * clock after the listener hears no pitch, because otherwise the tail of the previous card would
 * count as the first sound of the next. `timeCard` clicks again once `elapsed` is fixed, so that
 * second click isn't in the figure.
 */
const HELPERS = `{
  const until = async (isSo) => {
    while (!isSo()) await new Promise((resolve) => setTimeout(resolve, 4));
  };
  const timed = async (work) => {
    await until(() => ear.pitch() === null);
    const startedAt = performance.now();
    await work();
    return performance.now() - startedAt;
  };

  const bareContext = new AudioContext({ sampleRate: 48000 });
  window.timeBare = (path, headers) =>
    timed(async () => bareContext.decodeAudioData(await (await fetch(path, { headers })).arrayBuffer()));

  window.timeCard = async (title) => {
    const button = document.querySelector("[aria-label='Play " + title + "']");
    const elapsed = await timed(() => (button.click(), until(() => ear.level() > 0)));
    button.click();
    return elapsed;
  };
}`;

await buildApplication();
const app = new Application(await setUpHome());
try {
  const audio = waveOf(380, (time) => sine(440, time));
  await seedLibrary(
    app,
    Array.from({ length: FILE_COUNT }, (_, index) => ({ title: `Long ${index}`, audio })),
  );
  const { mainWindow: page, api } = await app.start();
  await listenTo(page);
  const countHeld = await countDecodedAudio(page);
  // An init script takes effect from the next document load, so it has to be registered before
  // `visit`.
  await page.addInitScript(HELPERS);
  await visit(app, "/samples");
  await page.getByRole("button", { name: "Play Long 0" }).waitFor();

  const headers = JSON.stringify({ [API_AUTH_HEADER]: api.session.authToken });
  const { samples } = await api.get<{ samples: SampleProjectSummary[] }>("/api/samples");
  const times = { card: [] as number[], bare: [] as number[] };
  for (const { id, title, officialVariationId } of samples) {
    const path = variationAssetPath("sample", id, `${officialVariationId}`, "audio", "");
    times.bare.push(await page.evaluate(`timeBare("${path}", ${headers})`));
    // The title goes unescaped into a quoted selector, which works because the seeded titles, such
    // as `Long 0`, contain no quotes.
    times.card.push(await page.evaluate(`timeCard("${title}")`));
  }
  printRatio(
    "The first sound against a bare fetch and decode",
    median(times.card),
    median(times.bare),
    1.25,
  );

  // Read after the loop, when each file has been played. The buffers that `timeBare` decodes are
  // dropped at once, since it returns just the elapsed time.
  printCount(`Decoded files held after playing ${FILE_COUNT}`, await countHeld(), 1);
} finally {
  await app.dispose();
}
