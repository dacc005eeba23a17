import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { choiceIds } from "../../renderer/composers/songs/song-choices";
import { DEFAULT_SIMPLE_SONG_FORM } from "../../renderer/composers/songs/song-draft";
import { SONG_QUICK_RECIPES } from "../../renderer/composers/songs/song-quick-recipes";
import type {
  SongOptionsView,
  SongProjectSummary,
  SongVariationView,
} from "../../shared/kinds/song-views";
import type { Application } from "../rig/application";
import { launch } from "../rig/launch";
import { listenTo } from "../rig/listener";
import { hasFocus, visit } from "../rig/pages";
import { Tripwire } from "../rig/tripwire";
import { until } from "../rig/until";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

function finishedSong({ api }: Application) {
  return until(
    "the song",
    async () => {
      const [song] = (await api.get<{ songs: SongProjectSummary[] }>("/api/songs")).songs;
      return song?.status === "completed" && song;
    },
    150_000,
  );
}

it("leads from a few words to a named song that plays", async () => {
  const app = await launch();
  const options = await app.api.get<SongOptionsView>("/api/songs/options");
  for (const idea of SONG_QUICK_RECIPES) {
    expect(choiceIds(options, { ...DEFAULT_SIMPLE_SONG_FORM, ...idea }), idea.label).not.toBeNull();
  }

  const ear = await listenTo(app.mainWindow);
  const page = await visit(app, "/songs");
  await page.getByText("Ready").waitFor();
  await page.getByRole("textbox", { name: /^Describe/ }).fill("rain on a tin roof");
  await page.getByRole("combobox", { name: "Length" }).selectOption("Extra Short");
  await button(page, "Generate").click();
  await page.waitForURL(/\/songs\/[^/]+\/editor\?variation=/);

  const song = await finishedSong(app);
  expect(song).toMatchObject({
    titleSource: "qwen",
    previewVariation: { sourceFrameCount: 120 * 44_100 },
  });
  const direction = page.getByRole("textbox", { name: "Direction" });
  await expect.poll(() => direction.inputValue()).toBe(song.previewPrompt);

  await visit(app, "/songs");
  await page
    .getByRole("article", { name: song.title })
    .getByRole("button", { name: /^Play/ })
    .click();
  await expect.poll(ear.highestLevel).toBeGreaterThan(0.005);
  expect(app.log()).not.toMatch(/ ERROR /);
});

it("makes another song like the one whose surprises were saved", async () => {
  const app = await launch();
  async function makeSong(page: Page) {
    await button(page, "Generate song").click();
    await page.getByLabel("Trim start for Variation 1").waitFor();
    const path = new URL(page.url()).pathname.replace("/editor", "");
    const { project } = await app.api.get<{ project: { variations: SongVariationView[] } }>(
      `/api${path}`,
    );
    const { genre, mood, musicalKey, seed } = project.variations[0]?.recipe ?? {};
    const shown = page.getByRole("combobox", { name: "Genre", exact: true });
    await expect.poll(() => shown.innerText()).toContain(genre);
    return { choices: [genre, mood, musicalKey], seed };
  }

  const page = await visit(app, "/songs/create");
  await page.getByRole("combobox", { name: "Length" }).click();
  await page.getByRole("option", { name: /^Extra Short/ }).click();
  const liked = await makeSong(page);
  await button(page, "Save preset").click();
  await page.getByLabel("Preset name").fill("Liked");
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  await app.kill();
  const later = await visit(await app.start(), "/songs/create");
  await later.getByRole("combobox", { name: "Saved preset" }).click();
  await later.getByRole("option", { name: "Liked" }).click();
  const next = await makeSong(later);
  expect(next.choices).toEqual(liked.choices);
  expect(next.seed).not.toBe(liked.seed);
});

it("makes a song from a file, and keeps the file's sound until the song is really gone", async () => {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });
  const inputs = join(app.home, "Tolmira", "Library", "audio-inputs", "songs");
  const page = await visit(app, "/songs/create");

  async function chooseFile(name: string, bytes: Buffer) {
    writeFileSync(join(app.home, name), bytes);
    await button(page, "Choose an audio file").click();
    await app.pickPath(join(app.home, name));
  }
  const samples = Int16Array.from(
    { length: 16.5 * 48_000 },
    (_, frame) => 16_000 * Math.sin(frame / 20),
  );
  await chooseFile("hum.wav", waveBytes(samples, { sampleRateHz: 48_000, channelCount: 1 }));
  await button(page, "Replace audio input").waitFor();
  expect(await hasFocus(button(page, "Choose an audio file"))).toBe(true);

  for (const [name, bytes, reason] of [
    ["empty.wav", Buffer.alloc(0), "must be between 1 byte and 100 MiB"],
    ["text.mp3", Buffer.from("no audio"), "text.mp3 could not be decoded."],
    ["blip.wav", waveBytes(100_000, { sampleRateHz: 44_100 }), "blip.wav is too short."],
    [
      "long.wav",
      waveBytes(1801 * 8000, { sampleRateHz: 8000, channelCount: 1 }),
      "long.wav could not be imported.",
    ],
  ] as const) {
    await chooseFile(name, bytes);
    await page.getByText(reason).filter({ hasText: "Keeping hum.wav." }).waitFor();
  }

  const [inputName = ""] = readdirSync(inputs);
  const wave = readFileSync(join(inputs, inputName));
  const stored = new Int16Array(new Uint8Array(wave.subarray(44)).buffer);
  expect(stored.length).toBe(16.5 * 44_100);
  // Still the same hum, also where two decoded pieces meet.
  const strays = (value: number, frame: number) =>
    frame > 100 && Math.abs(value - 16_000 * Math.sin((frame * 48_000) / 44_100 / 20)) > 100;
  expect(stored.subarray(0, -100).findIndex(strays)).toBe(-1);

  await button(page, "Generate song").click();
  const song = await finishedSong(app);
  tripwire.killWhen("renamed to", /audio-inputs.*\.deleting-/);
  await app.api.delete(`/api/songs/${song.id}`).catch(() => {});
  await tripwire.tripped();
  await app.kill();

  await app.start();
  expect(readdirSync(inputs)).toEqual([inputName]);
  await app.api.delete(`/api/songs/${song.id}`);
  expect(readdirSync(inputs)).toEqual([]);
});
