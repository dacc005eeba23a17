/*
 * Scenes of the instrument windows, each photographed in place of the main one. Every instrument
 * gets the same four states, and some get more with open settings or overlong prompts. Helper
 * scripts, settings and surfaces are put in place before the window opens, because it reads them
 * on the way up. open installs the model and opens the window, and play goes on from there until
 * the instrument sounds.
 */
import type { Page } from "playwright-core";
import {
  INSTRUMENT_IDS,
  INSTRUMENT_WINDOW_TITLES,
  type InstrumentId,
} from "../../../shared/instruments";
import type { PromptSurface } from "../../../shared/instruments/instrument-settings";
import type { Application } from "../../rig/application";
import { installLiveModel, openInstrument } from "../../rig/live";
import { scriptLiveHelper } from "../../rig/live-helper-script";
import type { Scene } from "../scene";

export const INSTRUMENT_SIZES = {
  jam: { default: { width: 980, height: 720 }, smallest: { width: 850, height: 640 } },
  collider: { default: { width: 1100, height: 720 }, smallest: { width: 900, height: 640 } },
  vorel: { default: { width: 1180, height: 780 }, smallest: { width: 980, height: 700 } },
};

const LONG_PROMPT = "Cavernous endless reverb electric guitar swells over a distant marching band";

/** At the corners and edges, where a label has least room. */
const CROWDED_PLACES = [
  [0.03, 0.2],
  [0.5, 0.17],
  [0.97, 0.22],
  [0.97, 0.8],
  [0.45, 0.62],
  [0.04, 0.78],
] as const;

export const INSTRUMENT_SCENES: Scene[] = [
  ...INSTRUMENT_IDS.flatMap((id) => [
    scene(id, "playing", async (app) => {
      const page = await play(app, id);
      // The keys are not released, so they are still held down in the pictures.
      for (const key of "adgt") await page.keyboard.down(key);
    }),
    scene(id, "no-model", async (app) => {
      // Calls openInstrument directly, since open would install the model.
      await (await openInstrument(app, id)).getByText(/^Install /).waitFor();
    }),
    scene(id, "loading", async (app) => {
      // Opening the window is enough to start the helper, so the rule has to be there first.
      scriptLiveHelper(app, { rules: [{ op: "start", stall: true }] });
      await (await open(app, id)).getByText(/^(Preparing|Loading) [A-Z]/).waitFor();
    }),
    scene(id, "failed", async (app) => {
      scriptLiveHelper(app, { rules: [{ op: "start", die: true }] });
      // The loose pattern fits both "could not start" and "couldn't start".
      await (await open(app, id)).getByText(/could.* start$/).waitFor();
    }),
  ]),
  scene("jam", "sheet", async (app) => press(await play(app, "jam"), "Jam settings")),
  scene("jam", "long", async (app) => {
    await app.api.patch("/api/instruments/jam/settings", {
      promptText: `${LONG_PROMPT}. ${LONG_PROMPT}`,
      midiInputMode: "midi",
      selectedMidiSourceId: "7",
    });
    await play(app, "jam");
  }),
  scene("collider", "sheet", async (app) =>
    press(await play(app, "collider"), "Collider settings"),
  ),
  scene("collider", "long", async (app) => {
    await app.api.put("/api/instruments/collider/surface", crowdedSurface({}));
    await play(app, "collider");
  }),
  ...["Prompts", "Surface"].map((mode) =>
    scene("vorel", `long-${mode.toLowerCase()}`, async (app) => {
      // The weight is added to each prompt here, while the collider's surface goes without one.
      await app.api.put("/api/instruments/vorel/surface", crowdedSurface({ weight: 0.6 }));
      const page = await play(app, "vorel");
      await press(page, mode);
      await press(page, "Save Bank 2");
      // Waits for a text that is nothing but a size, such as "1.2 MB", which shows that the bank
      // has been saved.
      await page.getByText(/^[\d.]+ [KM]?B$/).waitFor();
    }),
  ),
];

/**
 * Puts the instrument's id before the name, so "playing" can be used for each of them:
 * jam-playing, vorel-playing.
 */
function scene(instrument: InstrumentId, name: string, show: Scene["show"]): Scene {
  return { name: `${instrument}-${name}`, instrument, show };
}

async function open(app: Application, id: InstrumentId) {
  await installLiveModel(app);
  return openInstrument(app, id);
}

async function play(app: Application, id: InstrumentId) {
  const page = await open(app, id);
  await press(page, `Play ${INSTRUMENT_WINDOW_TITLES[id]}`);
  await page.getByRole("banner").getByText("Playing").waitFor();
  // Takes the pointer off the button, so no hover look gets into the picture.
  await page.mouse.move(0, 0);
  return page;
}

function press(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true }).click();
}

/**
 * Makes one prompt per crowded place. The first lies at 0.03, 0.2 with order 0 and a text ending
 * in "1". The extra fields come last, so they would win over the ones set here.
 */
function crowdedSurface(more: object): PromptSurface {
  return {
    listener: { x: 0.55, y: 0.45 },
    prompts: CROWDED_PLACES.map(([x, y], order) => ({
      id: crypto.randomUUID(),
      order,
      promptText: `${LONG_PROMPT} ${order + 1}`,
      x,
      y,
      colorIndex: order,
      ...more,
    })),
  };
}
