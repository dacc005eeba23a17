import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { unlessAbsent } from "../../main/frame/storage-errors";
import { advancedSong } from "../../main/generated-audio/songs/testing/song-requests";
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import { type CloudStandIn, STAND_IN_KEYS } from "../../platform/cloud/cloud";
import { waveSeconds } from "../../platform/cloud/media";
import { STABILITY_MODEL_ID, STABILITY_MODEL_LABEL } from "../../shared/cloud-generation";
import type { Application } from "../rig/application";
import { launchWithCloud, switchOnCloud } from "../rig/cloud";
import { visit } from "../rig/pages";
import { Tripwire } from "../rig/tripwire";
import { until } from "../rig/until";
import { expectOnlyFilesOf, followRequest, generatedPaths, type Take } from "./takes";

const AT_STABILITY = { ...REQUESTS.sample, modelId: STABILITY_MODEL_ID, durationSeconds: 4 };
const AT_GOOGLE = {
  ...REQUESTS.sample,
  modelId: "lyria-3.5",
  durationSeconds: null,
  targetDurationSeconds: 3,
};

it("takes a pasted key, and then makes audio with one bill for each press", async () => {
  const { app, cloud } = await launchWithCloud();
  const page = await visit(app, "/settings");
  await page.getByRole("switch", { name: "Enable Cloud generation" }).click();
  const enterKey = async (key: string) => {
    await page.locator("#stability-api-key").fill(key);
    await page.keyboard.press("Enter");
  };
  await enterKey("mistyped");
  await page.getByText("The Stability API key is invalid or was revoked.").waitFor();
  await enterKey(STAND_IN_KEYS.stability);
  await page.getByRole("link", { name: "Stability: 1,000 credits" }).waitFor();

  await page.getByRole("navigation").getByRole("link", { name: "Sound FX" }).click();
  // The button that directly follows the span reading "Try".
  await page.locator("span:text-is('Try') + button").click();
  await page.getByRole("link", { name: "Open full editor" }).click();
  await page.getByRole("combobox", { name: "Model" }).click();
  await page.getByRole("option", { name: STABILITY_MODEL_LABEL }).click();
  await page.getByRole("button", { name: /^Generate/ }).click();
  await expect.poll(() => cloud.ledger.length).toBe(1);

  await switchOnCloud(app);
  const sample = await followRequest(app, "sample", AT_STABILITY);
  await sample.plays();
  // A path like /api/samples/S/variations/V splits into an empty part, "api", "samples", S,
  // "variations" and V, so the ids stand at indexes 3 and 5.
  const [, , , sampleProjectId, , variationId] = sample.path.split("/");
  const { audioInput } = await app.api.post<{ audioInput: { id: string } }>(
    "/api/songs/audio-inputs/from-sample",
    { sampleProjectId, variationId },
  );
  // The provider is sent the complement: 1 - 0.25 gives the strength "0.75" in the ledger below.
  const following = { audioInputId: audioInput.id, audioInputStrength: 0.25 };
  const ownLyrics = { targetDurationSeconds: 3, lyricsMode: "custom", lyricsText: "Oh" } as const;
  for (const song of [
    advancedSong({ title: "Hum", modelId: STABILITY_MODEL_ID, durationSeconds: 120, ...following }),
    advancedSong({ title: "Sung", modelId: "lyria-3.5", ...ownLyrics }),
  ]) {
    await (await followRequest(app, "song", song)).plays();
  }

  // The entries are the press in the editor, the sample and the two songs, in that order. A fifth
  // entry would fail the match, so this also rules out a double bill.
  expect(cloud.ledger).toMatchObject([
    { provider: "stability" },
    { fields: { duration: "4" } },
    { fields: { duration: "120", strength: "0.75" } },
    { fields: { input: expect.stringMatching(/Custom lyrics:\nOh$/) } },
  ]);
  expect(waveSeconds(cloud.ledger[2]?.sourceAudio ?? Buffer.alloc(0))).toBe(6);
  await app.quit();
  expect(placesThatHoldAKey(app)).toEqual([]);
});

interface Stage {
  app: Application;
  cloud: CloudStandIn;
  tripwire: Tripwire;
}

/** Each is set up before the request, and answers how to wait for it. */
const MOMENTS: {
  request: object;
  /**
   * Set where the submission was billed but its answer never arrived, so the take can't be
   * recovered and has to end with an error.
   */
  isLost?: boolean;
  prepare(stage: Stage): () => Promise<unknown>;
}[] = [
  {
    request: AT_STABILITY,
    isLost: true,
    // Has to stay the first moment. The ledger is never emptied, so after an earlier request this
    // wait would be over at once.
    prepare({ cloud }) {
      cloud.next("submission", { hang: "before" });
      return () => until("the submission", () => cloud.ledger.length > 0);
    },
  },
  {
    request: AT_STABILITY,
    // Depends on its place too: once an earlier moment has asked for a result, the wait no longer
    // tells anything.
    prepare({ cloud }) {
      cloud.next("submission", { pending: true });
      return () => until("the first poll", () => cloud.requests.includes("result"));
    },
  },
  {
    request: AT_STABILITY,
    prepare({ app, cloud }) {
      cloud.next("result", { hang: "inside" });
      return () =>
        until("the download", () => generatedPaths(app).some((path) => path.endsWith(".partial")));
    },
  },
  ...[/\.received$/, /\.wav$/].map((ending) => ({
    request: AT_GOOGLE,
    // Used twice, to stop at the rename to .received and then at the one to .wav.
    prepare({ tripwire }: Stage) {
      tripwire.waitWhen("renamed to", ending);
      return () => tripwire.tripped();
    },
  })),
];

const ENDINGS = {
  killed: ({ app }: Stage) => app.kill(),
  async quit({ app, tripwire }: Stage) {
    // Not awaited yet, because a held rename may keep the process from ending.
    const exited = app.quit();
    // Any failed request counts as closed. Releasing only after that makes the held step go on
    // while the application is already quitting.
    await until("the API to close", () =>
      app.api.get("/api/settings").then(
        () => false,
        () => true,
      ),
    );
    tripwire.release();
    expect(await exited).toBe(0);
  },
};

it.each(["killed", "quit"] as const)(
  "%s at any moment, gets what can still be had, and pays for nothing by itself",
  async (ending) => {
    const tripwire = new Tripwire();
    // One application and one ledger serve all moments, so the counts below add up.
    const stage = { ...(await launchWithCloud({ env: tripwire.env })), tripwire };
    const { app, cloud } = stage;
    await switchOnCloud(app);

    const saved: Take[] = [];
    for (const [index, { request, isLost, prepare }] of MOMENTS.entries()) {
      // Arms the hang or the tripwire before the request is made; the function it answers then
      // waits until that point is reached.
      const moment = prepare(stage);
      const take = await followRequest(app, "sample", request);
      await moment();
      await ENDINGS[ending](stage);
      expect(placesThatHoldAKey(app)).toEqual([]);
      // Let go only while the application is down, so the old process gains nothing from it and
      // the new one doesn't meet the same hang.
      cloud.release();
      await app.start();

      if (isLost) expect((await take.ended()).error?.code).toBe("stability_submission_ambiguous");
      else await take.plays().then(() => saved.push(take));
      // One bill per request so far, for example 3 after the third moment. A restart that
      // submitted again would make it 4.
      expect(cloud.ledger).toHaveLength(index + 1);
    }
    // The lost take isn't among the saved ones, so it must have left no file.
    await expectOnlyFilesOf(app, saved);
  },
);

/** For an application that has ended. Its browser may still be removing files. */
function placesThatHoldAKey({ userData, process }: Application) {
  const holdsKey = (content: string | Buffer) =>
    Object.values(STAND_IN_KEYS).some((key) => content.includes(key));
  // Answers the places and not just yes or no, so a failed check names the file that holds a key.
  const files = readdirSync(userData, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => holdsKey(unlessAbsent(() => readFileSync(path)) ?? ""));
  return holdsKey(process.output) ? ["the output", ...files] : files;
}
