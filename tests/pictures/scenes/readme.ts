import type { Page } from "playwright-core";
import { REQUESTS } from "../../../main/generated-audio/testing/requests";
import { GENERATED_AUDIO_COLLECTIONS } from "../../../shared/generated-audio";
import type { AcceptedVariation } from "../../../shared/kinds/generated-audio-views";
import type { SongProjectSummary } from "../../../shared/kinds/song-views";
import { drag } from "../../editor/editor-page";
import type { Application } from "../../rig/application";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";
import { createProject, paintCover } from "./collections";

// The README's pictures: `npm run pictures readme -- --looks=tolmira --sizes=wide`. What the songs
// are made of comes from their words alone, as for anybody.

/** The directions are long enough to be used as they stand. */
const SONGS: Record<string, string> = {
  "Brushed in October": "Slow soul groove with brushed drums, round bass and a warm electric piano",
  "Outrunning the Mountains":
    "Fast bluegrass for a long drive into the mountains, the banjo chasing the fiddle",
  "Paper Lanterns": "Bossa nova for a courtyard after the rain, nylon guitar and a soft flute",
  "Last Crossing": "Calm ambient drift for the last ferry of the night, with a distant harp",
  "Velvet Midnight": "80s synthwave for an empty coast road, with pulsing bass and chords of neon",
  "Counting the Boardwalk":
    "Playful 70s disco for the last warm night at the pier, handclaps and strings",
};

export const README_SCENES: Scene[] = [
  {
    name: "readme-songs",
    async show(app) {
      await makeSongs(app, Object.keys(SONGS));
      const page = await visit(app, "/songs");
      await page
        .getByRole("textbox", { name: /^Describe/ })
        .fill("Harbour lights at dawn, slow strings opening into a wide, hopeful chorus");
      await card(page, "Velvet Midnight").getByRole("button", { name: /^Play/ }).click();
    },
    arrange: (page) => listenToMiddle(page, "Velvet Midnight"),
  },
  {
    name: "readme-editor",
    async show(app) {
      const [song] = await makeSongs(app, ["Brushed in October"]);
      await app.api.post(`/api/songs/${song?.id}/variations`, requestFor("Brushed in October"));
      await finishedSongs(app);
      const page = await visit(app, `/songs/${song?.id}/editor`);
      await drag(page, "left", 0.14);
      await drag(page, "right", -0.18);
      await page.locator("[data-slot=timeline]").click();
    },
  },
  {
    name: "readme-projects",
    async show(app) {
      const songs = await makeSongs(app, Object.keys(SONGS).slice(0, 5));
      const { id } = await createProject(app, "Night Ferry", await paintCover(app));
      const belong = (kind: string, itemId: string) =>
        app.api.put(`/api/projects/${id}/memberships/${kind}/${itemId}`);
      for (const song of songs) await belong("song", song.id);
      for (const kind of ["sound-fx", "sound-fx", "tone"] as const) {
        const path = `/api/${GENERATED_AUDIO_COLLECTIONS[kind]}`;
        const { project } = await app.api.post<AcceptedVariation>(path, REQUESTS[kind]);
        await belong(kind, project.id);
      }
      const page = await visit(app, `/projects/${id}`);
      await card(page, "Paper Lanterns").getByRole("button", { name: /^Play/ }).click();
    },
    arrange: (page) => listenToMiddle(page, "Paper Lanterns"),
  },
];

function card(page: Page, title: string) {
  return page.getByRole("article", { name: title });
}

async function listenToMiddle(page: Page, title: string) {
  await card(page, title).getByRole("slider").click();
  await page.getByText("1:01").waitFor();
}

async function makeSongs(app: Application, titles: string[]) {
  for (const title of titles) {
    await app.api.post("/api/songs", { ...requestFor(title), title });
    await finishedSongs(app);
  }
  return finishedSongs(app);
}

function requestFor(title: string) {
  return { mode: "simple", prompt: SONGS[title], musicalKey: "surprise", length: "extra-short" };
}

function finishedSongs(app: Application) {
  return app.process.until("the songs", async () => {
    const { songs } = await app.api.get<{ songs: SongProjectSummary[] }>("/api/songs");
    return songs.every(({ status }) => status === "completed") && songs;
  });
}
