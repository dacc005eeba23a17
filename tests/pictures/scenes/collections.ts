/*
 * Scenes of the project and playlist pages, from empty lists to menus, drags and errors. Most of
 * them fill the app through its API or with seeded audio, open the page, and act on it as a user
 * would. Where a state is hard to reach, the page gets a made-up answer, which has to be set
 * before the page asks for it. seedAudio restarts the app, so showProject and showPlaylist call it
 * before they create or open anything else. createProject and paintCover are exported for use
 * elsewhere.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { Playlist, PlaylistAudio } from "../../../shared/playlists";
import { PROJECT_COVER_GRADIENT_IDS, type TolmiraProject } from "../../../shared/projects";
import type { Application } from "../../rig/application";
import { type Seed, seedLibrary } from "../../rig/library-seeder";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";
import { soundOf } from "./library";

/**
 * In seedAudio the place in this list picks the sound, so a new order changes the waveforms.
 * Scenes find tracks by the words "Dusty" and "Warm", which should stay unique among the titles.
 */
const SEEDS: Seed[] = [
  { title: "Dusty Funk Pocket" },
  { title: "Felt Piano at Midnight" },
  { title: "Awning Rain", kind: "sound-fx" },
  { title: "Shimmering Guitar Harmonic with a Long, Slowly Fading Stereo Tail" },
  { title: "Gentle Wake", kind: "tone" },
  { title: "Warm Analog Bass" },
  { title: "Far Thunder", kind: "sound-fx" },
];
/**
 * The grid pairs these with the gradient ids by index, so a gradient without a name here would
 * show none. showProject takes entries 1 to 3 and creates "Night Ferry" itself.
 */
const PROJECT_NAMES = [
  "Night Ferry",
  "Album II",
  "Podcast beds",
  "Forest level",
  "Demo reel",
  "Sketches",
];
/**
 * The sentence has 57 characters with its last space. Three copies make 171, and the cut at 160
 * ends the name inside the third copy, at "and a".
 */
const LONG_NAME = "The long way home, told in eleven scenes and an epilogue "
  .repeat(3)
  .slice(0, 160);

/**
 * A string name matches any part of the label, so "Play Dusty" finds the button of "Dusty Funk
 * Pocket". Taking the first match keeps a click from failing when several buttons fit.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name }).first();

export const COLLECTION_SCENES: Scene[] = [
  { name: "projects-empty", show: (app) => visit(app, "/projects") },
  {
    name: "projects-grid",
    async show(app) {
      const covered = await createProject(app, LONG_NAME, await paintCover(app));
      // One real project is the template for the rest, so fields not overridden here keep a valid
      // shape. The gradient id doubles as project id, which keeps the ids distinct.
      const plain = PROJECT_COVER_GRADIENT_IDS.map((coverGradient, index) => ({
        ...covered,
        id: coverGradient,
        name: PROJECT_NAMES[index],
        coverGradient,
        hasCoverImage: false,
      }));
      await answerInstead(app.mainWindow, "/api/projects", { projects: [covered, ...plain] });
      await (await visit(app, "/projects")).locator("[data-slot=project-cover] img").waitFor();
    },
  },
  {
    name: "projects-create",
    async show(app) {
      const settings = await app.api.get<object>("/api/settings");
      const cloud = { cloudGenerationEnabled: true, stabilityConfigured: true };
      // The two flags are set only in the answer that the page gets; nothing is patched in the
      // settings and no key is needed.
      await answerInstead(app.mainWindow, "/api/settings", { ...settings, ...cloud });
      const page = await visit(app, "/projects");
      await button(page, "Create project").click();
      await page.getByLabel("Name").fill("Night Ferry");
      await button(page, "Generate with Stability").click();
    },
  },
  { name: "projects-detail", show: showProject },
  {
    name: "projects-submenu",
    show: showProject,
    async arrange(page) {
      // This runs again for each window size, so the menu left open by the previous picture has to
      // close before the options button can be clicked.
      await page.keyboard.press("Escape");
      await button(page, "Open options for Warm").click();
      await page.getByRole("menuitem", { name: "Add to project" }).click();
      await page.getByRole("menuitemcheckbox").first().waitFor();
    },
  },
  ...["Edit", "Delete"].map((action) => ({
    name: `projects-${action.toLowerCase()}`,
    // One word gives both names: "Edit" makes the scene projects-edit and the button "Edit
    // project".
    show: async (app: Application) => button(await showProject(app), `${action} project`).click(),
  })),
  {
    name: "projects-long-name",
    show: async (app) => visit(app, `/projects/${(await createProject(app, LONG_NAME)).id}`),
  },
  { name: "playlists-empty", show: (app) => visit(app, "/playlists") },
  {
    name: "playlists-rename",
    async show(app) {
      await app.api.post("/api/playlists", { name: "Late trains" });
      const page = await visit(app, "/playlists");
      await button(page, "Playlist actions").click();
      await page.getByRole("menuitem", { name: "Rename" }).click();
    },
  },
  {
    name: "playlists-playing",
    async show(app) {
      const { page } = await showPlaylist(app);
      await button(page, "Play Dusty").click();
      // Without repeat the preview could end before the last picture is taken.
      await button(page, "Repeat preview").click();
    },
    arrange: showTracks,
  },
  {
    name: "playlists-drag",
    show: (app) => showPlaylist(app),
    async arrange(page) {
      // The previous picture ended with the mouse button held. The drag is cancelled and released,
      // and the row must have lost its dragging mark before a new drag can begin.
      await page.keyboard.press("Escape");
      await page.mouse.up();
      await page.locator("[data-dnd-dragging]").waitFor({ state: "detached" });
      await showTracks(page);
      await button(page, "Reorder Dusty").hover();
      // Measured after the hover, because hovering may scroll the handle into view. With the
      // handle's corner at 40, 300 the pointer ends at 56, 390.
      const { x = 0, y = 0 } = (await button(page, "Reorder Dusty").boundingBox()) ?? {};
      await page.mouse.down();
      // The eight steps send moves along the way instead of one jump. The button is not released,
      // so the row is still in the air in the picture.
      await page.mouse.move(x + 16, y + 90, { steps: 8 });
    },
  },
  {
    name: "playlists-error",
    async show(app) {
      const { page, playlist } = await showPlaylist(app);
      const path = `/api/playlists/${playlist.id}`;
      // with() copies the list and replaces the third track, so the playlist needs at least three;
      // showPlaylist puts in up to seven by default.
      const tracks = playlist.tracks.with(2, { id: crypto.randomUUID(), audio: null });
      // Revision 0 was already used by the put in showPlaylist. The page takes it from this
      // answer, and the move made with it is expected to end in the alert.
      await answerInstead(page, path, { playlist: { ...playlist, tracks, revision: 0 } });
      await button(page, playlist.name).click();
      await page.getByText("Unavailable track").waitFor();
      await button(page, "Actions for Dusty").click();
      await page.getByRole("menuitem", { name: "Move down" }).click();
      await page.getByRole("alert").waitFor();
    },
    arrange: showTracks,
  },
  {
    name: "playlists-add",
    async show(app) {
      const { page, audio } = await showPlaylist(app, 2);
      // Only two tracks are in the playlist, so the third is still to be added. Its copy keeps the
      // same project but has another job id and ordinal, which gives the picker a group of two
      // variations.
      const second = { ...audio[2], generationJobId: "second", ordinal: 2, isOfficial: false };
      await answerInstead(page, "/api/playlists/audio?*", { tracks: [...audio, second] });
      await button(page, "Add tracks").click();
      await button(page, "2 variations").click();
      await page.getByRole("checkbox", { name: "variation 2" }).check();
    },
  },
];

/**
 * Seeds the library while the app is not running, then returns the tracks that the restarted app
 * lists. A page taken before this call belongs to the app that was quit, so callers open theirs
 * afterwards.
 */
async function seedAudio(app: Application) {
  await app.quit();
  await seedLibrary(
    app,
    SEEDS.map((seed, index) => ({ ...seed, audio: soundOf(index) })),
  );
  await app.start();
  return (await app.api.get<{ tracks: PlaylistAudio[] }>("/api/playlists/audio")).tracks;
}

export async function createProject(app: Application, name: string, coverPath?: string) {
  // The picker call stays open until a path is chosen, so its promise is kept and awaited only
  // after pickPath. Awaiting it here would block on a dialog that nobody answers.
  const choice =
    coverPath && app.mainWindow.evaluate(() => window.electronAPI?.selectProjectImage?.());
  if (coverPath) await app.pickPath(coverPath);
  const { project } = await app.api.post<{ project: TolmiraProject }>("/api/projects", {
    name,
    description: "Score and sound for the short film.\nRain on the deck, and a piano far below.",
    imageSelectionToken: choice ? (await choice)?.selectionToken : undefined,
  });
  return project;
}

/**
 * Creates three other projects besides "Night Ferry", so the submenu has several to offer, and
 * puts each seeded track into "Night Ferry" before its page opens.
 */
async function showProject(app: Application) {
  const audio = await seedAudio(app);
  for (const name of PROJECT_NAMES.slice(1, 4)) await createProject(app, name);
  const { id } = await createProject(app, "Night Ferry", await paintCover(app));
  for (const { projectKind, projectId } of audio) {
    await app.api.put(`/api/projects/${id}/memberships/${projectKind}/${projectId}`);
  }
  const page = await visit(app, `/projects/${id}`);
  await page.getByRole("tab", { name: "Samples" }).click();
  return page;
}

/**
 * Puts the first trackCount tracks into "Late trains" and opens the playlists page. The full audio
 * list is returned too, so a caller can tell which tracks were left out.
 */
async function showPlaylist(app: Application, trackCount = SEEDS.length) {
  const audio = await seedAudio(app);
  const create = (name: string) => app.api.post<{ playlist: Playlist }>("/api/playlists", { name });
  for (const name of [LONG_NAME, "Morning", "For the trailer"]) await create(name);
  const { id } = (await create("Late trains")).playlist;
  const { playlist } = await app.api.put<{ playlist: Playlist }>(`/api/playlists/${id}/tracks`, {
    revision: 0,
    trackIds: audio.slice(0, trackCount).map((track) => track.generationJobId),
  });
  const page = await visit(app, "/playlists");
  await page.getByRole("table").waitFor();
  return { page, playlist, audio };
}

/** In a low window the rows are what is to be seen. */
async function showTracks(page: Page) {
  await page.getByRole("heading", { level: 2 }).evaluate((heading) => {
    // Back to the top first, so the position does not depend on the previous size. A window 640
    // high then scrolls down to the heading; one 700 high stays at the top.
    heading.closest("[data-slot=page-scroll-area]")?.scrollTo(0, 0);
    if (innerHeight < 700) heading.scrollIntoView();
  });
}

/** A moon over the sea, painted by the window itself. */
export async function paintCover({ mainWindow, home }: Application) {
  // The script is a string holding a block, and the value of its last statement, the data URL, is
  // what evaluate returns. The stops at 0.6 and 0.605 lie 3 pixels apart in a height of 600, which
  // makes the horizon a sharp edge at 360. The arc runs to 7, a little over a full turn. The
  // eleven strips of light shrink from 85 to 35 pixels in width.
  const dataUrl = await mainWindow.evaluate<string>(`{
    const canvas = Object.assign(document.createElement("canvas"), { width: 900, height: 600 });
    const pen = canvas.getContext("2d");
    const sky = pen.createLinearGradient(0, 0, 0, 600);
    ["#0b1d3a", "#3b4a7d", "#e9967a", "#12263f", "#050d1a"].forEach((color, index) =>
      sky.addColorStop([0, 0.35, 0.6, 0.605, 1][index], color));
    pen.fillStyle = sky;
    pen.fillRect(0, 0, 900, 600);
    pen.fillStyle = "#fdf0d5";
    pen.arc(540, 230, 56, 0, 7);
    pen.fill();
    for (let row = 1; row < 12; row++) pen.fillRect(490 + ((row * 37) % 30), 362 + row * 14, 90 - row * 5, 2);
    canvas.toDataURL("image/png");
  }`);
  const path = join(home, "moon.png");
  // Only the part after the comma is base64; the prefix of the data URL would spoil the image.
  writeFileSync(path, dataUrl.replace(/^.*,/, ""), "base64");
  return path;
}
