import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Application } from "../../rig/application";
import { makeSample } from "../../rig/generations";
import { sine, waveOf } from "../../rig/library-seeder";
import { visit } from "../../rig/pages";
import type { Scene } from "../scene";
import { choose, showIdea } from "./composers";

export const SONG_SCENES: Scene[] = [
  {
    name: "song-hero",
    async show(app) {
      await app.api.post("/api/songs", { mode: "simple", genreId: "rock", length: "extra-short" });
      const page = await showIdea(app, "/songs");
      await page.getByRole("button", { name: /^Play/ }).waitFor();
    },
  },
  {
    name: "song-simple",
    async show(app) {
      const page = await showIdea(app, "/songs");
      await page.getByRole("link", { name: "Open full editor" }).click();
      await chooseSound(app, "A hummed idea from the night bus, second try.wav", 65);
      await page.getByRole("slider", { name: "Audio input strength" }).waitFor();
      await page.getByRole("combobox", { name: "Mood" }).click();
    },
  },
  {
    name: "song-advanced",
    async show(app) {
      const page = await visit(app, "/songs/create");
      await choose(page, "Genre", "Jazz");
      await chooseSound(app, "blip.wav", 1);
      await page.getByText("too short").waitFor();
      for (const name of ["advanced", "Let Qwen fill Mood", "Let Qwen fill title"])
        await press(page, name);
      await choose(page, "Key", "B♭ minor");
    },
  },
  {
    name: "song-importing",
    async show(app) {
      const page = await visit(app, "/songs/create");
      await page.route("**/audio-inputs", () => {});
      await chooseSound(app, "A hummed idea from the night bus.wav", 4);
      await page.getByText("Saving…").waitFor();
    },
  },
  {
    name: "song-sample-picker",
    async show(app) {
      for (let count = 0; count < 3; count++) await makeSample(app);
      const page = await visit(app, "/songs/create");
      await press(page, "Choose from samples");
      await page.getByRole("article").first().waitFor();
    },
  },
];

function press(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true }).click();
}

async function chooseSound(app: Application, name: string, seconds: number) {
  writeFileSync(
    join(app.home, name),
    waveOf(seconds, (time) => sine(220, time)),
  );
  await press(app.mainWindow, "Choose an audio file");
  await app.pickPath(join(app.home, name));
}
