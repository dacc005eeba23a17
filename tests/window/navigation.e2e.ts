import { expect, it } from "vitest";
import { launch } from "../rig/launch";
import { answerInstead, hasFocus, visit } from "../rig/pages";

it("has Reload and Back on every page of the rail, and a first stop that skips it", async () => {
  const app = await launch();
  await app.api.patch("/api/settings", { instrumentsEnabled: true });
  const page = await visit(app, "/");
  const links = page.getByRole("navigation", { name: "Main" }).getByRole("link");
  await expect.poll(() => links.count()).toBe(10);
  await page.getByText("Begin creating").waitFor();

  await page.keyboard.press("Tab");
  expect(await hasFocus(page.getByRole("link", { name: "Skip to content" }))).toBe(true);
  await page.keyboard.press("Enter");
  await page.keyboard.press("Tab");
  expect(await hasFocus(page.getByRole("main").getByRole("link").first())).toBe(true);

  // Strict: it fails unless there is exactly one such heading.
  const place = async () => [page.url(), await page.locator("h1").innerText()];
  const places = [];
  for (const link of await links.all()) {
    await link.click();
    await link.and(page.locator("[aria-current=page]")).waitFor();
    places.push(await place());
    await page.reload();
    expect(await place()).toEqual(places.at(-1));
  }
  for (const earlier of places.toReversed().slice(1)) {
    await page.goBack();
    await expect.poll(place).toEqual(earlier);
  }
  expect(app.log()).not.toMatch(/page (render failed|error|rejection)/);
});

it("keeps its frame when a page can't load or can't draw, and tries again on request", async () => {
  const app = await launch();
  const page = await visit(app, "/");
  const settingsLink = page.getByRole("link", { name: "Settings" });
  const tryAgain = page.getByRole("button", { name: "Try again" });

  let refusedLoads = 0;
  await page.route("**/settings-page-*.js", (route) => {
    refusedLoads++;
    return route.abort();
  });
  await settingsLink.click();
  await page.getByText("This part of Tolmira couldn’t load").waitFor();
  // For the pointer, for the focus and for the page.
  expect(refusedLoads).toBeLessThanOrEqual(3);

  await page.unrouteAll();
  await answerInstead(page, "/api/settings/mcp", { configurations: null });
  await tryAgain.click();
  await page.getByText("Something went wrong on this page").waitFor();
  expect(await settingsLink.isVisible()).toBe(true);
  await expect.poll(() => app.log()).toContain("page render failed");

  await page.unrouteAll();
  await tryAgain.click();
  await page.getByRole("switch", { name: "Enable MCP" }).waitFor();
});

it("opens a page whose link had the focus without the host's help", async () => {
  const app = await launch();
  const page = await visit(app, "/");
  const settingsLink = page.getByRole("link", { name: "Settings" });
  await settingsLink.focus();
  await expect.poll(() => page.evaluate(hasLoaded, "settings-page")).toBe(true);

  await page.route("**/*", (route) => route.abort());
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "Settings", level: 1 }).waitFor();
  expect(await page.locator("[role$=dialog], [data-sonner-toast]").count()).toBe(0);
});

function hasLoaded(name: string) {
  return performance.getEntriesByType("resource").some((entry) => entry.name.includes(name));
}
