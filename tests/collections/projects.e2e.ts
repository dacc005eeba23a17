/*
 * Follows a project from its creation with a cover to its deletion, with the application killed in
 * between. Everything checked after the restart must therefore have been stored. At the end the
 * files on disk and the API show that deleting a project removes its folder but leaves the sample
 * alone.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { install } from "../rig/launch";
import { seedLibrary, sine, waveOf } from "../rig/library-seeder";
import { hasFocus, visit } from "../rig/pages";

const ONE_PIXEL_PNG =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";

it("gathers a sample under a cover, keeps both over a pulled plug, and deletes no sound", async () => {
  const app = await install();
  await seedLibrary(app, [{ title: "Rain", audio: waveOf(1, (time) => sine(400, time)) }]);
  // The impostor has the extension of an image but holds SVG text, so a check of the file name
  // alone would let it through.
  const [cover, impostor] = [join(app.home, "cover.png"), join(app.home, "notes.png")];
  writeFileSync(cover, ONE_PIXEL_PNG, "base64");
  writeFileSync(impostor, "<svg/>");
  let page = await visit(await app.start(), "/projects");
  // Takes the last match because a dialog's button can share its name with one on the page, as
  // "Create project" does.
  const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click();
  // An image with the class opacity-0 is in the page but doesn't count as shown.
  const shownCover = () => page.locator("[data-slot=project-cover] img:not(.opacity-0)");
  await app.api.post("/api/projects", { name: "Album" });

  await press("Create project");
  await page.getByLabel("Name").fill("Film");
  await press("Choose");
  await app.pickPath(impostor);
  await page
    .getByText("Project image must be a JPEG, PNG, or WebP file.", { exact: true })
    .waitFor();
  await press("Choose");
  await app.pickPath(cover);
  await page.getByText("cover.png").waitFor();
  await press("Create project");
  await page.getByRole("heading", { name: "Film", level: 1 }).waitFor();

  // Two ticks by keyboard, between which the menu stays open.
  await page.getByRole("link", { name: "Samples", exact: true }).click();
  await page.getByRole("button", { name: "Open options for Rain" }).press("Enter");
  await page.getByRole("menuitem", { name: "Add to project" }).press("ArrowRight");
  await page.getByRole("menuitemcheckbox", { name: "Film" }).waitFor();
  for (const name of ["Album", "Film"]) {
    // Home goes to the first entry, Album, and ArrowDown from there to Film.
    await page.keyboard.press(name === "Album" ? "Home" : "ArrowDown");
    await expect.poll(() => hasFocus(page.getByRole("menuitemcheckbox", { name }))).toBe(true);
    await page.keyboard.press("Enter");
    // Waits until the tick is set and the entry enabled again, so the next key doesn't arrive
    // during the change.
    await page.getByRole("menuitemcheckbox", { name, checked: true, disabled: false }).waitFor();
  }

  await app.kill();
  page = await visit(await app.start(), "/projects");
  await shownCover().waitFor();
  const requested: string[] = [];
  // Recording starts once the list has shown the cover, so the project's page must show it without
  // requesting it again.
  page.on("request", (request) => requested.push(request.url()));
  await page.getByRole("link", { name: "Open Film" }).click();
  await page.getByRole("tab", { name: "Samples 1" }).click();
  await page.getByRole("article", { name: "Rain" }).waitFor();

  await press("Export Project audio");
  await app.pickPath(app.home);
  await page.getByText(/Film - Tolmira Export/).waitFor();
  expect(readdirSync(join(app.home, "Film - Tolmira Export"), { recursive: true })).toContainEqual(
    expect.stringMatching(/Rain.*\.wav$/),
  );

  await shownCover().waitFor();
  expect(requested.filter((url) => url.endsWith("/image"))).toEqual([]);
  await press("Edit project");
  await press("Remove current cover image");
  await press("Save changes");
  await shownCover().waitFor({ state: "detached" });

  await press("Delete project");
  await press("Delete Project");
  await page.getByText("1 project", { exact: true }).waitFor();
  // Album's folder is the one that remains.
  expect(readdirSync(join(app.home, "Tolmira", "Projects"))).toHaveLength(1);
  // An array must match in length too, so exactly one sample is left.
  expect(await app.api.get("/api/samples")).toMatchObject({ samples: [{ title: "Rain" }] });
});
