/*
 * Scenes of the library pages: full, empty, loading and failing, along with some plain pages.
 * showPlaying seeds a library of one kind while the app is down, starts it and plays the second
 * card. showCards then sets the scroll position before each picture. soundOf supplies the audio,
 * also for the collection scenes, so a change to it alters pictures there too.
 */
import { writeFileSync } from "node:fs";
import type { Page } from "playwright-core";
import type { Application } from "../../rig/application";
import { type Seed, seedLibrary, sine, waveOf } from "../../rig/library-seeder";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";

/**
 * The index of a title picks its sound and tempo. The error scene looks up "Felt Piano at
 * Midnight" and "Dusty" by name.
 */
const TITLES = {
  sample: [
    "Dusty Funk Pocket",
    "Warm Analog Bass",
    "Felt Piano at Midnight",
    "Crisp Disco Rhythm",
    "Shimmering Guitar Harmonic with a Long, Slowly Fading Stereo Tail",
    "Sub Drop",
    "Muted Trumpet Hit",
    "Pulsing Arpeggio",
    "Brushed Drums",
    "Tape Strings",
    "Kalimba Rain",
  ],
  "sound-fx": ["Steel Door Slam", "Wet Gravel Steps", "Energy Burst", "Awning Rain", "Far Thunder"],
  tone: ["Marimba Call", "Retro Signal", "Gentle Wake", "Classic Pulse"],
};

const PAGES = { sample: "samples", "sound-fx": "sound-fx", tone: "tones" };
type Kind = keyof typeof PAGES;

export const LIBRARY_SCENES: Scene[] = [
  ...(Object.keys(PAGES) as Kind[]).map((kind) => ({
    name: `library-${PAGES[kind]}`,
    show: (app: Application) => showPlaying(app, kind),
    arrange: showCards,
  })),
  { name: "library-empty", show: (app) => visit(app, "/tones"), arrange: showCards },
  {
    name: "library-loading",
    async show(app) {
      // A handler that neither answers nor passes the request on leaves it hanging, so the page
      // stays in its loading state.
      await app.mainWindow.route("**/api/sound-fx", () => {});
      await visit(app, "/sound-fx");
    },
    arrange: showCards,
  },
  {
    name: "library-error",
    async show(app) {
      const page = await showPlaying(app, "sample", (paths) =>
        writeFileSync(`${paths.get("Felt Piano at Midnight")}`, "no longer audio"),
      );
      // Set after the cards have loaded, so the error appears on a page that already has its list.
      await answerInstead(page, "/api/samples", { error: "The library drive is asleep." }, 503);
      await page.getByText("The library drive is asleep.").waitFor();
      await page.getByRole("button", { name: "Open options for Dusty" }).click();
    },
  },
  ...["instruments", "voices", "musicians", "effects"].map((area) => ({
    name: `library-${area}`,
    height: 1000,
    show: (app: Application) => visit(app, `/${area}`),
  })),
];

async function showPlaying(
  app: Application,
  kind: Kind,
  damage?: (paths: Map<string, string>) => void,
) {
  await app.quit();
  const seeds = TITLES[kind].map(
    (title, index): Seed => ({
      kind,
      title,
      audio: soundOf(index),
      request: kind === "sound-fx" ? {} : { tempoBpm: 84 + ((index * 17) % 50) },
    }),
  );
  // One item without audio goes in as the fifth, or last among the four tones. The sounds were
  // already assigned, so the others keep theirs.
  const paths = await seedLibrary(app, seeds.toSpliced(4, 0, { kind, title: "Second Thoughts" }));
  // Files are damaged between seeding and start, while the app is not running.
  damage?.(paths);
  const page = await visit(await app.start(), `/${PAGES[kind]}`);
  const card = page.getByRole("article").nth(1);
  await card.getByRole("button", { name: /^Play/ }).click();
  await page.getByRole("button", { name: "Repeat preview" }).click();
  // A click lands in the middle of the slider, so playback jumps to about half.
  await card.getByRole("slider").click();
  return page;
}

/** In a low window the cards are what is to be seen. */
async function showCards(page: Page) {
  await page
    .getByRole("heading", { level: 2 })
    .last()
    .evaluate((heading) => {
      heading.closest("[data-slot=page-scroll-area]")?.scrollTo(0, 0);
      if (innerHeight < 700) heading.scrollIntoView();
    });
}

/** Beats, swells and single hits, so that the cards look like a real library's. */
export function soundOf(index: number) {
  // Jumps to 1 at the start of each beat and dies away until the next. Rate 4 with decay 5 gives a
  // beat each quarter second that falls to under 0.01.
  const beat = (time: number, rate: number, decay: number) =>
    Math.exp(-decay * ((time * rate) % 1));
  const shapes = [
    (time: number) => beat(time, 1 + index / 8, 3) * 0.7 + beat(time, 4, 5) * 0.3,
    (time: number) => (0.6 + 0.4 * sine(0.2 + index / 30, time)) * beat(time, 2, 1.2),
    (time: number) =>
      Math.min(1, time * 3) * Math.exp(-time / 2.5) * (0.85 + 0.15 * sine(1.7, time)),
    (time: number) => Math.sin((Math.PI * time) / 8) * (0.7 + 0.3 * sine(0.9, time * time * 0.2)),
  ];
  // Indexes four apart share a shape but not its details: 0 and 4 both use the first, with beat
  // rates of 1 and 1.5. For whole indexes from 0 up the fallback is not reached; it satisfies the
  // type of the lookup.
  const shape = shapes[index % shapes.length] ?? Math.sin;
  return waveOf(8, (time) => shape(time) * sine(220, time));
}
