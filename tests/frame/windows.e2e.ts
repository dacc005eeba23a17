/*
 * Checks what several windows of one running application share and what they don't. Settings are
 * changed through the API and then read back from the windows' pages, while menus and boxes are
 * worked through the rig. The bridge is called from inside a page, which shows what the host
 * grants that window at its present address. Because the host and its windows hear of changes at
 * different times, most effects are polled for. The last test crashes a page and looks at its
 * successor over a second connection.
 */
import { readFileSync } from "node:fs";
import { chromium, type Page } from "playwright-core";
import { expect, it } from "vitest";
import { version } from "../../package.json";
import { launch } from "../rig/launch";

const lookOf = (page: Page) =>
  page.evaluate(() => {
    // Runs inside the page, so it can use nothing from the surrounding module. The answer reads
    // like "candy dark".
    const { dataset, classList } = document.documentElement;
    return `${dataset.appTheme} ${classList.contains("dark") ? "dark" : "light"}`;
  });

/**
 * Sorted, so that the order in which windows were opened doesn't matter.
 */
const pathsOf = (pages: Page[]) => pages.map((page) => new URL(page.url()).pathname).sort();

it("changes theme and colour mode in every window, and has them after a kill", async () => {
  const app = await launch();
  await app.chooseMenuItem("Help", "Documentation");
  await app.window("/documentation");
  await app.chooseMenuItem("Help", "Send Feedback…");
  await app.window("/feedback");
  // A function, because every poll has to ask for the windows anew: there are three before the
  // kill and one after the restart.
  const looks = () => Promise.all(app.windows().map(lookOf));

  await app.api.patch("/api/settings", { theme: "candy", appearance: "light" });
  await expect.poll(looks).toEqual(Array(3).fill("candy light"));
  // Only the appearance is sent, and the theme must stay "candy": a patch leaves the settings it
  // doesn't name alone.
  await app.api.patch("/api/settings", { appearance: "dark" });
  await expect.poll(looks).toEqual(Array(3).fill("candy dark"));

  await app.api.patch("/api/settings", { theme: "stability", autoplayCompletedGenerations: false });
  // Nothing is awaited between the answer and the kill, so an answered change must already be
  // durable. The "dark" expected below comes from the patch before the last one.
  await app.kill();
  await app.start();
  await expect.poll(looks).toEqual(["stability dark"]);
  expect(await app.api.get("/api/settings")).toMatchObject({ autoplayCompletedGenerations: false });
});

it("has a menu that follows the focused window", async () => {
  const app = await launch();
  await app.chooseMenuItem("Help", "What's New");
  const box = await app.answerBox("OK");
  expect(box).toContain(`What's New in Tolmira ${version}`);
  // The path is relative, so the tests have to run from the root of the repository.
  expect(box).toContain(readFileSync(`resources/release-notes/${version}.md`, "utf8").trim());

  await app.chooseMenuItem("File", "New Tone");
  await app.mainWindow.waitForURL("**/tones/create");

  await app.chooseMenuItem("File", "About Tolmira");
  const about = await app.window("/about");
  await expect.poll(() => about.title()).toBe("About Tolmira");
  // The window is passed along, so Close works on the About window and the main one stays.
  await app.chooseMenuItem("File", "Close", about);
  await expect.poll(() => pathsOf(app.windows())).toEqual(["/tones/create"]);

  await app.chooseMenuItem("File", "About Tolmira");
  // The timer lets evaluate return before the page opens the licences. Afterwards no window is
  // left at /about.
  await (await app.window("/about")).evaluate(`setTimeout(() => open("/licenses"))`);
  await expect.poll(() => pathsOf(app.windows())).toEqual(["/licenses", "/tones/create"]);

  // On macOS Quit sits in the menu named after the application, elsewhere under File.
  await app.chooseMenuItem(process.platform === "darwin" ? "Tolmira" : "File", "Quit");
  expect(await app.process.exited).toBe(0);
});

it("gives each window its own share of the bridge, and only on its own page", async () => {
  const app = await launch();
  // Turns both outcomes into one string, so a call that is let through by mistake shows up as
  // "allowed" in the comparison.
  const refusal = (page: Page, call: string) =>
    page.evaluate(`${call}.then(() => "allowed", (error) => error.message)`);
  // The first call is valid and opens the licence window that is looked at below. The others are
  // refused for their arguments or for the window's role, each with its own message.
  for (const [call, message] of [
    ["openLicenseNotices()", "allowed"],
    ["writeClipboardText(7)", "Clipboard text must be a string"],
    ["openInstrumentWindow('harp')", "Unknown instrument window"],
    ["selectVorelAudioPrompt('a', 'b')", "Renderer role is not allowed to perform this action"],
    ["exportGeneratedAudio({})", "Audio export failed"],
    ["exportAudiogram({})", "Audiogram export failed"],
    ["exportTolmiraProjectAudio('a')", "Project audio export failed"],
    ["exportPlaylist('a')", "Playlist export failed."],
  ]) {
    expect(await refusal(app.mainWindow, `electronAPI.${call}`), call).toContain(message);
  }
  expect(await (await app.window("/licenses")).evaluate("typeof electronAPI")).toBe("undefined");

  await app.chooseMenuItem("Help", "Send Feedback…");
  const feedback = await app.window("/feedback");
  await feedback.waitForLoadState();
  expect(await feedback.evaluate("Object.keys(electronAPI)")).toEqual(["getApiSession"]);
  expect(await refusal(feedback, "electronAPI.getApiSession()")).toBe("allowed");
  // pushState changes the address without loading a page, so the bridge object is still there
  // while the route is no longer the window's own. The host may hear of it a little later, hence
  // the poll.
  await feedback.evaluate(`history.pushState(null, "", "/settings")`);
  await expect
    .poll(() => refusal(feedback, "electronAPI.getApiSession()"))
    .toContain("unexpected renderer route");

  // A page can't go there by itself, but whatever gets a window to another origin gains nothing.
  // The shell leads the window back at once, so that way is barred at first.
  const { mainWindow } = app;
  const { baseUrl } = app.api.session;
  // Every request to the application's own address fails, so the way back can't complete and the
  // window stays on the foreign page for the check.
  await mainWindow.route(`${baseUrl}/**`, (route) => route.abort("aborted"));
  // A data URL has an origin of its own. "localhost" reaches the same server under another host
  // name, which makes it another origin, and it doesn't match the barred pattern.
  for (const foreign of ["data:text/html,Hello", baseUrl.replace("127.0.0.1", "localhost")]) {
    // Listens before the navigation starts, as the way back may be tried before goto returns.
    const wayBack = mainWindow.waitForEvent("requestfailed", (it) => it.isNavigationRequest());
    await mainWindow.goto(foreign, { waitUntil: "commit" });
    await wayBack;
    expect(await refusal(mainWindow, "electronAPI.getApiSession()")).toContain("untrusted");
  }
  await mainWindow.unrouteAll();
  await mainWindow.goto("data:text/html,Again", { waitUntil: "commit" });
  await expect.poll(() => mainWindow.url()).toContain(baseUrl);
});

it("announces a notice only in the background, and comes forward on a click", async () => {
  const app = await launch();
  const notice = (title: string) =>
    app.api.post("/api/notifications", { level: "info", title, message: "Ready to play." });
  await app.api.patch("/api/settings", { notificationsEnabled: true });

  await notice("In front");
  await app.sendToBackground();
  // The bridge keeps its order, so once this is answered the host has heard of the blur.
  await app.mainWindow.evaluate("tolmiraTheme.getTheme()");
  await notice("Behind");
  const notification = await app.panel("notification");
  await notification.getByText("Behind").waitFor();
  // A panel still open for the notice sent in front would make this two.
  expect(await app.panels("notification")).toHaveLength(1);

  // The click closes the page it runs in, so it is put off until evaluate has its answer.
  await notification.evaluate(`setTimeout(() => document.querySelector("button").click())`);
  await expect.poll(() => notification.isClosed()).toBe(true);
  // If the click had not brought the application forward, this notice would count as one in the
  // background.
  await notice("In front again");
  await app.sendToBackground();
  await app.mainWindow.evaluate("tolmiraTheme.getTheme()");
  await notice("Behind again");
  await (await app.panel("notification")).getByText("Behind again").waitFor();
  expect(await app.panels("notification")).toHaveLength(1);
});

it("loads a page that has crashed again, where it was", async () => {
  const { mainWindow, process } = await launch();
  await mainWindow.evaluate(`location.href = "/settings"`);
  await mainWindow.waitForURL("**/settings");
  const crashed = mainWindow.waitForEvent("crash");
  // Not awaited, since the renderer that should answer is the one that dies; a late rejection is
  // swallowed.
  (await mainWindow.context().newCDPSession(mainWindow)).send("Page.crash").catch(() => {});
  await crashed;

  // The page that Playwright has seen crash stays lost to it.
  const browser = await chromium.connectOverCDP(await process.debuggingAddress(), {
    noDefaults: true,
  });
  // Without a page this stays undefined, the wait is skipped, and the check for "function" fails.
  const page = browser.contexts()[0]?.pages()[0];
  await page?.getByRole("heading", { name: "Settings" }).waitFor();
  expect(await page?.evaluate("typeof electronAPI.getApiSession")).toBe("function");
  // For a browser reached over CDP, close only ends this connection.
  await browser.close();
});
