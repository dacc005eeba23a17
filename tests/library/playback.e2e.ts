/*
 * Plays generated and seeded sounds in the running application and judges them by ear as well as
 * by the page: a listener on the main window reports pitch, level and gaps. The sounds are built
 * so that frequency tells the position or the trim, which lets one number show where playback
 * stands. Most tests seed a library before the start and then work the cards, the preview bar or
 * the media keys. Sound, clock and page change on their own time, so expectations about them are
 * mostly polled, and unpolled ones follow a wait that settles them.
 */
import type { Page, Route } from "playwright-core";
import { expect, it } from "vitest";
import { deferred } from "../../main/frame/waiting";
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import { GENERATED_AUDIO_COLLECTIONS } from "../../shared/generated-audio";
import { install, launch } from "../rig/launch";
import { type Seed, seedLibrary, sine, waveOf } from "../rig/library-seeder";
import { listenTo } from "../rig/listener";
import { hasFocus, tabTo, visit } from "../rig/pages";

/** Rises by 200 Hz every half minute, so that the pitch tells the position. */
const STEPS: Seed = {
  title: "Steps",
  audio: waveOf(120, (time) => sine(400 + 200 * Math.floor(time / 30), time)),
};

/** 2000 Hz inside its trim, and 3000 Hz around it. */
function trimmed(title: string, seconds: number): Seed {
  // The wave is two seconds longer than the trim. For 1.5 seconds it lasts 3.5: 3000 Hz up to 1,
  // 2000 Hz up to 2.5, then 3000 Hz again, so playback that strays over either edge can be heard.
  const audio = waveOf(seconds + 2, (time) =>
    sine(time >= 1 && time < 1 + seconds ? 2000 : 3000, time),
  );
  return { title, audio, trimSeconds: [1, 1 + seconds] };
}

async function openLibrary(...seeds: Seed[]) {
  const app = await install();
  // The samples are seeded between install and start, so the application finds them on its first
  // run.
  await seedLibrary(app, seeds);
  const ear = await listenTo((await app.start()).mainWindow);
  const page = await visit(app, "/samples");
  const bar = page.getByRole("region", { name: "Audio preview" });
  return { app, page, ear, bar, clock: () => bar.getByRole("timer").textContent() };
}

/**
 * The exact name keeps "Take 1" from matching "Take 10". A card and the preview bar can both hold
 * a button of the same name, and a click on two matches would throw, hence the first.
 */
function press(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true }).first().click();
}

it("shows a sound of each kind by itself once it is made, and plays it", async () => {
  const app = await launch();
  const ear = await listenTo(app.mainWindow);
  for (const kind of ["sample", "sound-fx", "tone"] as const) {
    const collection = GENERATED_AUDIO_COLLECTIONS[kind];
    const page = await visit(app, `/${collection}`);
    // The empty page is open before the request goes out through the API, so the new card has to
    // appear without a reload.
    await page.getByText(/^No generated .* yet$/).waitFor();
    await app.api.post(`/api/${collection}`, REQUESTS[kind]);
    await page.getByRole("article").getByRole("button", { name: /^Play/ }).click();
    await expect.poll(ear.highestLevel).toBeGreaterThan(0.01);
  }
});

it("keeps playing from page to page, and obeys pointer, keyboard and media keys", async () => {
  const { page, ear, bar, clock } = await openLibrary(STEPS);
  await press(page, "Play Steps");
  await expect.poll(ear.pitch).toBe(400);
  expect(await page.evaluate("navigator.mediaSession.metadata.title")).toBe("Steps");

  const waveform = page.getByRole("article").getByRole("slider");
  // Without a box the width is 0, the click lands at the very start, and the pitch below stays at
  // 400.
  const width = (await waveform.boundingBox())?.width ?? 0;
  // 0.51 of 120 seconds is 61.2, in the third half minute: 400 + 200 * 2 = 800 Hz. Exactly the
  // middle would sit on the border with 600 Hz.
  await waveform.click({ position: { x: width * 0.51, y: 16 } });
  await expect.poll(ear.pitch).toBe(800);

  await page.getByRole("link", { name: "Settings" }).click();
  await page.getByRole("heading", { name: "Settings", level: 1 }).waitFor();
  await expect.poll(ear.pitch).not.toBeNull();
  await page.keyboard.press("Space");
  await expect.poll(ear.pitch).toBeNull();

  // Still paused, so the clock can be compared exactly. The arrow key adds five seconds to 25, and
  // at 0:30 the pitch has just risen to 600 Hz.
  await ear.pressMediaKey("seekto", { seekTime: 25 });
  await bar.getByRole("slider", { name: "Seek Steps" }).press("ArrowRight");
  await expect.poll(clock).toBe("0:30 / 2:00");
  await ear.pressMediaKey("play");
  await expect.poll(ear.pitch).toBe(600);

  // Five presses are expected to halve the level. Unmuting must return to that half and not to the
  // full volume; one digit of precision allows a difference below 0.05.
  const loud = await ear.level();
  for (let step = 0; step < 5; step++) await bar.getByLabel("Preview volume").press("PageDown");
  await press(page, "Mute preview");
  await expect.poll(ear.level).toBe(0);
  await press(page, "Unmute preview");
  await expect.poll(ear.level).toBeCloseTo(loud / 2, 1);

  await bar.getByRole("link", { name: "Open Steps in editor" }).click();
  // A role query passes over hidden elements, so the attribute is used: the bar has to leave the
  // document, not just the view.
  await page.locator("[aria-label='Audio preview']").waitFor({ state: "detached" });
  await expect.poll(ear.pitch).toBeNull();
  expect(await page.locator("[style*='--audio-preview']").count()).toBe(0);
});

it("plays only the trim, ends without frames too, and repeats without a gap", async () => {
  const { page, ear, bar, clock } = await openLibrary(trimmed("Stab", 1.5), trimmed("Tick", 0.2));
  await press(page, "Play Tick");
  // The clock counts within the trim, not within the file, and equal halves mean that the sound
  // has reached its end.
  await expect.poll(clock).toBe("0:00.2 / 0:00.2");
  await press(page, "Repeat preview");
  await press(page, "Play Tick");
  // Both conditions are read in one poll, because silence alone must not pass for a sound without
  // gaps.
  await expect.poll(async () => (await ear.level()) > 0 && (await ear.longestGap()) < 5).toBe(true);
  // With repeat left on, the next sound would start over and the pitch would not fall silent.
  await press(page, "Repeat preview");

  // As in a hidden window.
  await page.evaluate("requestAnimationFrame = () => 0");
  // An ordinary click waits for the button to hold still over animation frames, which no longer
  // come. The dispatched event needs none.
  await page.getByRole("button", { name: "Play Stab" }).dispatchEvent("click");
  await expect.poll(clock).toBe("0:01.5 / 0:01.5");
  expect(await bar.getByRole("button", { name: "Play Stab" }).count()).toBe(1);
  await expect.poll(ear.pitch).toBeNull();
  // Both sounds have 3000 Hz around their trims, so a lone 2000 shows that nothing outside was
  // heard.
  expect(await ear.takePitches()).toEqual([2000]);
});

it("gives way to a second player, and takes the media keys back from it", async () => {
  const { app, page, ear, bar } = await openLibrary(STEPS);
  const job = { kind: "stable-audio", modelId: "stable-audio-3-medium", seconds: 60 };
  await app.api.post("/api/inference", { ...job, prompt: "bells" });
  // The metadata is null until a player sets it, hence the optional access.
  const nowPlaying = () => page.evaluate("navigator.mediaSession.metadata?.title");
  await press(page, "Play Steps");
  await expect.poll(ear.pitch).toBe(400);

  await press(page, "Open recent generations");
  await press(page, "Play bells");
  // The bar offers Play again, so the first player has paused instead of sounding along with the
  // second.
  await bar.getByRole("button", { name: "Play Steps" }).waitFor();
  await expect.poll(nowPlaying).toBe("bells");
  await expect.poll(() => page.evaluate("navigator.mediaSession.playbackState")).toBe("playing");
  await ear.pressMediaKey("pause");
  await expect.poll(ear.pitch).toBeNull();

  await bar.getByRole("button", { name: "Play Steps" }).click();
  await expect.poll(nowPlaying).toBe("Steps");
  // Steps goes on from wherever it was interrupted, so no particular pitch is expected.
  await expect.poll(ear.pitch).not.toBeNull();
});

it("says why a sound cannot be played, and tries afresh at the next press", async () => {
  const { page, ear, bar } = await openLibrary(STEPS);
  // Only the first request gets the broken body. The second press reaches the real file, provided
  // that the failure was not kept.
  await page.route("**/audio?*", (route) => route.fulfill({ body: "not a WAV file" }), {
    times: 1,
  });
  await press(page, "Play Steps");
  await bar.getByRole("alert").waitFor();
  expect(await page.locator("[data-slot=spinner]").count()).toBe(0);

  await bar.getByRole("button", { name: "Play Steps" }).press("Enter");
  await expect.poll(ear.pitch).toBe(400);
  expect(await bar.getByRole("alert").count()).toBe(0);
  // The key press put the focus on the Play button. It must survive the change to Pause, which it
  // would not if the button were replaced.
  expect(await hasFocus(bar.getByRole("button", { name: "Pause Steps" }))).toBe(true);
});

it("takes a press during which the waveform arrives", async () => {
  const { app, page, bar } = await openLibrary(trimmed("Stab", 1));
  // Or the card that is on screen now could ask first, and use up the one request that is held.
  await visit(app, "/settings");
  const peaks = deferred<Route>();
  // The handler merely hands over the route, so the request hangs and the spinner stays until the
  // test lets it continue.
  await page.route("**/peaks?*", peaks.resolve, { times: 1 });
  await visit(app, "/samples");
  const play = page.getByRole("button", { name: "Play Stab" });
  await play.scrollIntoViewIfNeeded();
  const spinner = play.locator("[data-slot=spinner]");
  await spinner.waitFor();
  await play.hover();

  // The waveform arrives between button down and button up. If that replaced the button, the two
  // halves would hit different elements and no click would reach it.
  await page.mouse.down();
  await (await peaks.promise).continue();
  await spinner.waitFor({ state: "detached" });
  await page.mouse.up();
  await expect.poll(() => bar.count()).toBe(1);
});

it("deletes what is playing, by keyboard alone and with reduced motion", async () => {
  const { app, page, ear, bar } = await openLibrary(STEPS, trimmed("Stab", 1));
  await page.emulateMedia({ reducedMotion: "reduce" });
  await tabTo(page.getByRole("button", { name: "Play Steps" }));
  await page.keyboard.press("Enter");
  const slide = await bar.evaluate((it) =>
    getComputedStyle(it).getPropertyValue("--audio-preview-progress"),
  );
  // Read once and not polled: with reduced motion the bar must be fully in place at once, and a
  // value halfway through a slide would fail.
  expect(slide).toBe("1");
  await expect.poll(ear.pitch).toBe(400);

  await tabTo(page.getByRole("button", { name: "Open options for Steps" }), "Shift+Tab");
  await page.keyboard.press("Enter");
  // The focus has to be inside the menu before the next key, or End would go to the page.
  await expect.poll(() => hasFocus(page.getByRole("menuitem", { name: "Edit sample" }))).toBe(true);
  await page.keyboard.press("End");
  await expect.poll(() => hasFocus(page.getByRole("menuitem", { name: "Delete" }))).toBe(true);
  await page.keyboard.press("Enter");
  await tabTo(page.getByRole("button", { name: "Delete sample" }));
  await page.keyboard.press("Enter");

  await bar.waitFor({ state: "detached" });
  await expect.poll(ear.pitch).toBeNull();
  await page.getByRole("article", { name: "Steps" }).waitFor({ state: "detached" });
  // Arrays must agree in length here, so this also proves that Steps is gone from the store.
  await expect
    .poll(() => app.api.get("/api/samples"))
    .toMatchObject({ samples: [{ title: "Stab" }] });
  // The focused card has vanished, and the focus must land on the heading instead of being lost.
  await expect
    .poll(() => hasFocus(page.getByRole("heading", { name: "Your creations" })))
    .toBe(true);
});

it("draws waveforms only on screen, in the colours of the theme", async () => {
  const { audio } = trimmed("", 0.1);
  const seeds = Array.from({ length: 90 }, (_, index) => ({ title: `Take ${index}`, audio }));
  const { app, page } = await openLibrary(...seeds);
  const pictureOf = (title: string) =>
    page
      .getByRole("article", { name: title, exact: true })
      .locator("canvas")
      .evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());

  // No exact match is needed, since no other title contains "Take 0"; "Take 8" would also match
  // "Take 89".
  await page.getByRole("article", { name: "Take 0" }).scrollIntoViewIfNeeded();
  await pictureOf("Take 0");
  // Far beyond the end on purpose: the browser stops at the last possible offset.
  await page.locator("[data-slot=page-scroll-area]").evaluate((area) => area.scrollTo(0, 1e6));
  const before = await pictureOf("Take 89");
  await page.getByRole("article", { name: "Take 0" }).waitFor({ state: "detached" });
  // Some cards are mounted beyond the visible edge, and those must have no canvas yet.
  expect(await page.locator("canvas").count()).toBeLessThan(
    await page.getByRole("article").count(),
  );

  await app.api.patch("/api/settings", { theme: "stability" });
  // Pixels on a canvas do not follow a change of style, so a different picture proves a redraw.
  await expect.poll(() => pictureOf("Take 89")).not.toBe(before);
});

it("scrolls past a focused number, and comes back from an item to its place in the list", async () => {
  const audio = waveOf(0.1, (time) => sine(440, time));
  const seeds = Array.from({ length: 40 }, (_, index) => ({ title: `Take ${index}`, audio }));
  const { page } = await openLibrary(...seeds);
  const scrollTop = () =>
    page.locator("[data-slot=page-scroll-area]").evaluate((area) => area.scrollTop);
  await page.getByRole("searchbox").fill("take");
  const tempo = page.getByRole("spinbutton", { name: "Tempo" });
  await tempo.click();
  // The pointer still rests on the focused number, where a wheel turn could change the value
  // instead of scrolling.
  await page.mouse.wheel(0, 900);
  await expect.poll(scrollTop).toBe(900);
  expect(await tempo.inputValue()).toBe("120");

  // A real click would first scroll the link into view and so spoil the offset of 900.
  await page
    .getByRole("main")
    .getByRole("link", { name: /Take 20/ })
    .dispatchEvent("click");
  await page.getByRole("button", { name: "Back to samples" }).click();
  await expect.poll(scrollTop).toBe(900);
  expect(await page.getByRole("searchbox").inputValue()).toBe("take");

  await page.getByRole("button", { name: "Open options for Take 20" }).press("Enter");
  await page.getByRole("menuitem", { name: "Share" }).press("Enter");
  // The key presses focus their targets and may scroll the list, so the offset is measured afresh.
  const left = await scrollTop();
  await page.getByRole("menuitem", { name: "Audiogram…" }).press("Enter");
  await page.getByRole("button", { name: "Back", exact: true }).click();
  await expect.poll(scrollTop).toBe(left);
  expect(await page.getByRole("searchbox").inputValue()).toBe("take");
});
