/*
 * Takes one playlist through the running application, from its creation to its ZIP, while the
 * sound is being listened to. Each track is a sine of its own pitch, so the pitch heard tells
 * which track plays. The steps build on each other: every order of letters is the starting point
 * of the next move, and the last ones rely on the track that was left playing.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { PlaylistSummary } from "../../shared/playlists";
import { install } from "../rig/launch";
import { type Seed, seedLibrary, sine, waveOf } from "../rig/library-seeder";
import { listenTo } from "../rig/listener";
import { beforeAnimations, doubleClick, hasFocus, visit } from "../rig/pages";

/** Outlasts the test, and at this rate is still a small file. */
const tone = (title: string, hertz: number, kind?: Seed["kind"]): Seed => ({
  title,
  kind,
  audio: waveOf(180, (time) => sine(hertz, time), 8000),
});

it("builds a playlist, reorders it while it plays, and puts a refused drag back", async () => {
  const app = await install();
  // A is trimmed to one second, so playback soon passes on to B. The others outlast the test and
  // change only when told to.
  await seedLibrary(app, [
    { ...tone("A", 400), trimSeconds: [90, 91] },
    tone("B", 600, "tone"),
    tone("C", 800, "sound-fx"),
    tone("D", 1000),
  ]);
  const ear = await listenTo((await app.start()).mainWindow);
  const page = await visit(app, "/playlists");
  const button = (name: string) => page.getByRole("button", { name, exact: true }).first();
  const lifted = page.locator("[data-dnd-dragging]");

  // Reads the first letter of each title in the third column, so four rows become a string such as
  // "ABDC". Inert rows are left out.
  async function expectOrder(order: string) {
    const shown = async () =>
      (await page.locator("tbody tr:not([inert]) td:nth-child(3)").allTextContents())
        .map((text) => text[0])
        .join("");
    await expect.poll(shown).toBe(order);
  }
  // The order alone could match while a row is still lifted or a change is being saved, so both
  // must be over before it is read.
  async function expectAtRest(order: string) {
    await lifted.waitFor({ state: "detached" });
    await page.getByRole("button", { name: "Add tracks", disabled: false }).waitFor();
    await expectOrder(order);
  }
  // The target is measured before the mouse goes down, since rows shift once one is lifted. The
  // new order must show before the release, and dragging must select no text.
  async function drag(title: string, onto: string, order: string) {
    await button(`Reorder ${title}`).hover();
    const { x = 0, y = 0 } = (await button(`Reorder ${onto}`).boundingBox()) ?? {};
    await page.mouse.down();
    await lifted.waitFor();
    await page.mouse.move(x + 16, y + 16, { steps: 5 });
    await expectOrder(order);
    expect(await page.evaluate("getSelection().toString()")).toBe("");
    await page.mouse.up();
  }
  // Space lifts the row and each ArrowUp moves it one place, with `orders` naming the result of
  // every press. The end key decides: Space drops the row, Escape puts it back.
  async function moveUpByKeyboard(title: string, orders: string[], endKey: string) {
    await button(`Reorder ${title}`).press("Space");
    await lifted.waitFor();
    for (const order of orders) {
      await page.keyboard.press("ArrowUp");
      await expectOrder(order);
    }
    await page.keyboard.press(endKey);
  }

  // The second click neither answers the dialog that opens there nor takes the focus from the name.
  await doubleClick(page.getByRole("button", { name: "Create playlist" }).last());
  // No field is clicked first, so this works only if the dialog has focused the name.
  await page.keyboard.type("Night");
  // The second Enter comes while the dialog closes, and must not make a second playlist.
  await beforeAnimations(page, async () => {
    await page.keyboard.press("Enter");
    await page.locator("[data-slot=dialog-content][data-state=closed]").waitFor();
    await page.keyboard.press("Enter");
  });
  await button("Add tracks").click();
  for (const title of "ABCD")
    await page.getByLabel(`Select official variation of ${title}`).press("Space");
  await button("Add 4 tracks").press("Enter");
  await expectAtRest("ABCD");

  await button("Play all").click();
  // 600 Hz is B, reached when A's single second is over.
  await expect.poll(ear.pitch).toBe(600);
  await drag("D", "C", "ABDC");
  await expectAtRest("ABDC");
  await expect.poll(ear.pitch).toBe(600);
  // D now follows B. Had the player kept the old order, C would sound at 800 Hz.
  await ear.pressMediaKey("nexttrack");
  await expect.poll(ear.pitch).toBe(1000);

  await moveUpByKeyboard("C", ["ABCD"], "Escape");
  await expectAtRest("ABDC");
  // From "ABDC", C passes D, then B, then A.
  await moveUpByKeyboard("C", ["ABCD", "ACBD", "CABD"], "Space");
  await expectAtRest("CABD");
  await expect.poll(() => hasFocus(button("Reorder C"))).toBe(true);

  const { playlists } = await app.api.get<{ playlists: PlaylistSummary[] }>("/api/playlists");
  // Confirms that neither the second click nor the second Enter created another playlist.
  expect(playlists).toHaveLength(1);
  // A change behind the page's back makes its copy stale, so the next drag shows "CBAD" at first
  // and is then refused.
  await app.api.put(`/api/playlists/${playlists[0]?.id}`, { name: "Changed elsewhere" });
  await drag("A", "B", "CBAD");
  await page.getByText("Playlist changed. Refresh it and try again.").waitFor();
  await expectAtRest("CABD");
  await button("Refresh").click();
  await page.getByRole("heading", { name: "Changed elsewhere" }).waitFor();

  await button("Actions for A").press("Enter");
  await page.getByRole("menuitem", { name: "Remove from playlist" }).press("Enter");
  await expectAtRest("CBD");
  // B moved into the place of the removed A, so the keyboard's focus goes there.
  await expect.poll(() => hasFocus(button("Actions for B"))).toBe(true);

  await button("Playlist actions").click();
  await page.getByRole("menuitem", { name: "Download ZIP…" }).click();
  await app.pickPath(join(app.home, "Night.zip"));
  await page.getByText("Saved Night.zip").waitFor();
  // ZIP files begin with the letters PK; latin1 maps each byte to one character, so binary content
  // can be matched.
  expect(readFileSync(join(app.home, "Night.zip"), "latin1")).toMatch(/^PK/);

  await page.getByRole("link", { name: "Projects" }).click();
  // The player still works away from the playlist's page: in "CBD" the track before D is B, at 600
  // Hz.
  await button("Previous track").click();
  await expect.poll(ear.pitch).toBe(600);
  await button("Next track").click();
  await expect.poll(ear.pitch).toBe(1000);
});
