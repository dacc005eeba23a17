// Photographs the real application, for a person to look at:
//
//   npm run pictures                   every scene
//   npm run pictures settings setup    the scenes whose names begin with these words
//   npm run pictures -- settings --looks=candy,tolmira-dark --sizes=wide    fewer, while working
//
// Each scene is taken in every look and at every size. For each size, one sheet shows the looks
// beside each other. A scene is a few lines in `scenes/`. What `axe-core` finds is printed.
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { chromium, type Page } from "playwright-core";
import { CloudStandIn } from "../../platform/cloud/cloud";
import { findBrowser } from "../../platform/desktop/chromium/find-browser.mjs";
import { DIST } from "../../scripts/build/locations.mjs";
import { buildApplication } from "../../scripts/build/steps.mjs";
import { APP_THEME_IDS } from "../../shared/app-theme";
import type { InstrumentId } from "../../shared/instruments";
import { Application } from "../rig/application";
import { freshHome, setUpHome } from "../rig/homes";
import { accessibilityFindings } from "./accessibility";
import type { Scene } from "./scene";
import { CLOUD_SCENES } from "./scenes/cloud";
import { COLLECTION_SCENES } from "./scenes/collections";
import { COMPOSER_SCENES } from "./scenes/composers";
import { EDITOR_SCENES } from "./scenes/editor";
import { EXPORT_SCENES } from "./scenes/exports";
import { FRAME_SCENES } from "./scenes/frame";
import { HOME_SCENES } from "./scenes/home";
import { INSTRUMENT_SCENES, INSTRUMENT_SIZES } from "./scenes/instruments";
import { KIT_SCENES } from "./scenes/kit";
import { LIBRARY_SCENES } from "./scenes/library";
import { README_SCENES } from "./scenes/readme";
import { SECONDARY_SCENES } from "./scenes/secondary";
import { SETTINGS_SCENES } from "./scenes/settings";
import { SETUP_SCENES } from "./scenes/setup";
import { SONG_SCENES } from "./scenes/songs";
import { TITLEBAR_SCENES } from "./scenes/titlebar";

const SCENES: Scene[] = [
  ...FRAME_SCENES,
  ...SETUP_SCENES,
  ...SETTINGS_SCENES,
  ...LIBRARY_SCENES,
  ...COLLECTION_SCENES,
  ...COMPOSER_SCENES,
  ...EDITOR_SCENES,
  ...HOME_SCENES,
  ...SONG_SCENES,
  ...TITLEBAR_SCENES,
  ...CLOUD_SCENES,
  ...EXPORT_SCENES,
  ...INSTRUMENT_SCENES,
  ...SECONDARY_SCENES,
  ...KIT_SCENES,
  ...README_SCENES,
];

const SIZES = {
  wide: { width: 1440, height: 900 },
  narrow: { width: 960, height: 600 },
  // What a window of 1200 × 800 has room for at 200 %.
  zoomed: { width: 600, height: 400 },
};

const LOOKS = APP_THEME_IDS.flatMap((theme) =>
  ["light", "dark"].map((appearance) => ({ theme, appearance })),
);

const FOLDER = join(DIST, "pictures");

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { looks: { type: "string" }, sizes: { type: "string" } },
});
const scenes = SCENES.filter(({ name }) => isWanted(name, positionals));
const looks = LOOKS.filter(({ theme, appearance }) =>
  [`${theme}-${appearance}`, appearance].some((name) => isWanted(name, values.looks?.split(","))),
);
const usualSizes = Object.entries(SIZES).filter(([name]) =>
  isWanted(name, values.sizes?.split(",")),
);

await buildApplication();
const browser = await chromium.launch({ executablePath: findBrowser() });
try {
  const sheet = await browser.newPage();
  for (const scene of scenes) {
    if (scene.instrument) await photographInstrument(scene, scene.instrument, sheet);
    else await photograph(scene, sheet);
  }
} finally {
  await browser.close();
}

function isWanted(name: string, beginnings: string[] = []) {
  return beginnings.length === 0 || beginnings.some((start) => name.startsWith(start));
}

async function setStage(scene: Scene) {
  const home = scene.home === "fresh" ? freshHome() : await setUpHome();
  const cloud = await CloudStandIn.start();
  const app = new Application(home, { env: cloud.env });
  return { app, cloud, end: () => app.dispose().finally(() => cloud.close()) };
}

async function photograph(scene: Scene, sheet: Page) {
  const folder = join(FOLDER, scene.name);
  mkdirSync(folder, { recursive: true });
  const fileOf = (size: string, { theme, appearance }: (typeof LOOKS)[number]) =>
    join(folder, `${size}-${theme}-${appearance}.png`);

  const sizes = scene.size ? Object.entries({ own: scene.size }) : usualSizes;
  const looksByFinding = new Map<string, Set<string>>();
  const { app, cloud, end } = await setStage(scene);
  try {
    await (await app.start()).mainWindow.setViewportSize(scene.size ?? SIZES.wide);
    await scene.show(app, cloud);
    const page = app.mainWindow;
    for (const look of looks) {
      await wear(app, look);
      for (const [name, size] of sizes) {
        await page.setViewportSize({ ...size, height: scene.height ?? size.height });
        await scene.arrange?.(page);
        await waitForWaveforms(page).catch(() =>
          console.warn(`${fileOf(name, look)} lacks a waveform`),
        );
        await page.screenshot({ path: fileOf(name, look), animations: "disabled" });
        if (await scrollsSideways(page)) console.warn(`${fileOf(name, look)} is too wide`);
        if (name !== sizes[0]?.[0]) continue;
        for (const finding of await accessibilityFindings(page)) {
          const seenIn = looksByFinding.get(finding) ?? new Set();
          looksByFinding.set(finding, seenIn.add(`${look.theme}-${look.appearance}`));
        }
      }
    }
  } finally {
    await end();
  }

  for (const [finding, seenIn] of looksByFinding) {
    const where = seenIn.size === looks.length ? "" : ` in ${[...seenIn].join(", ")}`;
    console.warn(`axe: ${scene.name}${where}: ${finding}`);
  }
  for (const [size] of sizes) {
    const files = looks.map((look) => fileOf(size, look));
    await drawSheet(sheet, files, join(FOLDER, `${scene.name}.${size}.png`));
  }
  console.info(join(FOLDER, `${scene.name}.{${sizes.map(([name]) => name)}}.png`));
}

async function photographInstrument(scene: Scene, instrument: InstrumentId, sheet: Page) {
  const files: string[] = [];
  const { app, cloud, end } = await setStage(scene);
  try {
    await scene.show(await app.start(), cloud);
    const page = await app.window(`/instrument/${instrument}`);
    for (const [name, size] of Object.entries(INSTRUMENT_SIZES[instrument])) {
      const path = join(FOLDER, scene.name, `${name}.png`);
      await page.setViewportSize(size);
      await scene.arrange?.(page);
      await page.screenshot({ path, animations: "disabled" });
      if (await scrollsSideways(page)) console.warn(`${path} is too wide`);
      files.push(path);
    }
    for (const finding of await accessibilityFindings(page)) {
      console.warn(`axe: ${scene.name}: ${finding}`);
    }
  } finally {
    await end();
  }
  await drawSheet(sheet, files, join(FOLDER, `${scene.name}.png`));
  console.info(join(FOLDER, `${scene.name}.png`));
}

async function wear({ api, mainWindow }: Application, look: (typeof LOOKS)[number]) {
  await api.patch("/api/settings", look);
  const mode = look.appearance === "dark" ? ".dark" : ":not(.dark)";
  await mainWindow.locator(`html[data-app-theme=${look.theme}]${mode}`).waitFor();
}

/** A card lets go of its waveform off screen, and loads it again when a larger window shows it. */
async function waitForWaveforms(page: Page) {
  await page.waitForFunction(() =>
    [...document.querySelectorAll("[data-slot=waveform-card]")].every((card) => {
      const { top = 0, bottom = 0 } =
        card.querySelector("[role=slider]")?.getBoundingClientRect() ?? {};
      return bottom <= 0 || top >= innerHeight || card.querySelector("canvas, [role=alert]");
    }),
  );
}

function scrollsSideways(page: Page) {
  return page.evaluate(() =>
    [...document.querySelectorAll("html, main, [data-slot=page-scroll-area], [role$=dialog]")].some(
      (box) => box.scrollWidth > box.clientWidth,
    ),
  );
}

async function drawSheet(sheet: Page, files: string[], path: string) {
  const images = files.map(
    (file) => `<img src="data:image/png;base64,${readFileSync(file, "base64")}">`,
  );
  await sheet.setContent(
    `<body style="display: inline-grid; grid-template-columns: auto auto; gap: 12px; margin: 0; padding: 12px; background: gray">${images.join("")}`,
  );
  await sheet.locator("body").screenshot({ path });
}
