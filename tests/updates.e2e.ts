import { cpSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { archiveBundle } from "../platform/update-feed/archive";
import { UpdateFeedServer } from "../platform/update-feed/feed";
import { CONTENTS, VERSION } from "../scripts/build/locations.mjs";
import { type Application, ignoreIfClosed } from "./rig/application";
import { install } from "./rig/launch";
import { visit } from "./rig/pages";
import { until } from "./rig/until";
import { temporaryFolder } from "./setup/temporary-folder";

const NEXT = "9.0.0";

/** A copy of the application to update, and a feed that offers the same under a higher number. */
async function installedCopy() {
  const folder = temporaryFolder();
  const bundle = join(folder, "Applications/Tolmira.app");
  cpSync(dirname(CONTENTS), bundle, { recursive: true });
  const manifest = join(bundle, "Contents/Resources/app/package.json");
  const ours = readFileSync(manifest, "utf8");
  writeFileSync(manifest, ours.replace(VERSION, NEXT));
  await archiveBundle(bundle, join(folder, "next.zip"));
  writeFileSync(manifest, ours);

  const feed = await UpdateFeedServer.start();
  onTestFinished(() => feed.close());
  await feed.publish(NEXT, join(folder, "next.zip"), "<b>Bolder</b> than before");
  const app = await install({
    executable: join(bundle, "Contents/MacOS/Tolmira"),
    env: feed.settings,
  });
  return { app, bundle };
}

/** Answers how to install it. */
async function downloadUpdate(app: Application) {
  const page = await visit(await app.start(), "/settings");
  await page.getByRole("button", { name: "Check for updates" }).click();
  await page.getByText("<b>Bolder</b> than before").waitFor();
  const download = page.getByRole("button", { name: "Download update" });
  const restart = page.getByRole("button", { name: "Restart and Update" });
  // The application's own first check may fall on the very moment of a press.
  await until(
    "the download",
    async () => {
      await download.evaluateAll((buttons: HTMLElement[]) => buttons[0]?.click());
      return restart.isVisible();
    },
    90_000,
  );
  return () => restart.click().catch((error) => ignoreIfClosed(page, error));
}

async function relaunchedVersion(app: Application) {
  await app.endSuccessor();
  return [...app.log().matchAll(/starting version=(\S+)/g)].at(-1)?.[1];
}

it("comes back as it was from an install that fails, and as the new version from the next", async () => {
  const { app, bundle } = await installedCopy();
  const restart = await downloadUpdate(app);
  writeFileSync(join(app.userData, "updates/update.zip"), "damaged since");
  await restart();
  expect(await app.answerBox("Reopen Tolmira")).toContain(
    "Tolmira stopped safely, but the update could not be installed.",
  );
  expect(await relaunchedVersion(app)).toBe(VERSION);

  await (await downloadUpdate(app))();
  expect(await relaunchedVersion(app)).toBe(NEXT);
  await app.start();
  await expect.poll(() => readdirSync(dirname(bundle))).toEqual(["Tolmira.app"]);
});
