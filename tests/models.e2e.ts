/*
 * Sets up and downloads models through the application's API, against a model hub that can be told
 * to stall, refuse or corrupt a file. The tests interrupt the work by cancel, quit or kill, then
 * compare states, stored bytes and the hub's record of downloads. The helpers at the end start a
 * task and poll until it has ended, well or badly, so each test judges the outcome itself. A short
 * generation is the final proof that a model is usable.
 */
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { fromRoot } from "../scripts/build/locations.mjs";
import type { PublicInferenceJob } from "../shared/inference";
import {
  isActiveDownloadStatus,
  type ModelDownloadProgress,
  type ModelView,
} from "../shared/models";
import { type OnboardingStatus, onboardingIsRunning } from "../shared/onboarding";
import type { SettingsView } from "../shared/settings";
import type { Application } from "./rig/application";
import { install, launch } from "./rig/launch";
import { launchWithHub } from "./rig/model-hub";
import { scriptSidecar } from "./rig/sidecar-script";
import { until } from "./rig/until";
import { temporaryFolder } from "./setup/temporary-folder";

const MEDIUM = "stable-audio-3-medium";
const MUSIC = "stable-audio-3-small-music";
const SFX = "stable-audio-3-small-sfx";
/**
 * Applies to files whose path contains the given text. The round number of bytes is looked for
 * again in the partial file and in the range of the resumed request.
 */
const STALL = { only: "same_s_encoder", stallAfterBytes: 100_000 };

describe("first-run setup", () => {
  const machine = (name: string) => ({
    TOLMIRA_MACHINE_PROFILE: fromRoot(`platform/machine/${name}.json`),
  });

  it("goes from a fresh home to the first sound, and is still complete after a restart", async () => {
    const app = await launch({ home: "fresh" });
    // The hub must not have been started before setup needs it.
    expect(app.log()).not.toContain("[model-hub]");
    expect(await runSetup(app)).toMatchObject({ phase: "complete", completed: true, error: null });
    await expectToGenerate(app, MEDIUM);

    // Without a match this becomes the text "undefined", and the fetch below rejects it.
    const hubUrl = String(/\[model-hub] (http\S+)/.exec(app.process.output)?.[1]);
    // Shows that the address answers now; otherwise the wait for its end could succeed at once and
    // prove nothing.
    await fetch(hubUrl);
    await app.kill();
    await until("the hub to end", () =>
      fetch(hubUrl).then(
        () => false,
        () => true,
      ),
    );

    // The hub is gone, so a plan of 0 bytes must come from what is already on the disk.
    await app.start();
    expect(await app.api.post("/api/onboarding/start")).toMatchObject({
      completed: true,
      phase: "setup",
      plan: { downloadBytes: 0, destination: "/songs" },
    });
  });

  it("says why it can't set up a machine that is too small", async () => {
    const app = await launch({ home: "fresh", env: machine("intel-16gb") });
    expect(await runSetup(app)).toMatchObject({
      phase: "failed",
      completed: false,
      error: "Local generation requires an Apple Silicon Mac with at least 8 GB of memory.",
    });
  });

  it("fails while the engine won't start, and revives it at the next try", async () => {
    const app = await install({ home: "fresh" });
    // The script has to be in place before the start, since the engine is meant to die from the
    // beginning.
    scriptSidecar(app, { server: "die" });
    await app.start();
    expect(await runSetup(app)).toMatchObject({ phase: "failed", completedBytes: 0 });

    // The same run goes on: a second try has to bring the engine back without a restart.
    scriptSidecar(app, {});
    expect((await runSetup(app)).phase).toBe("complete");
  });

  it("gets through a cancel, a refusal and a quit in mid-download", async () => {
    const { app, hub } = await launchWithHub({ home: "fresh", env: machine("m1-8gb") });
    // Returns only when exactly 100,000 bytes have arrived, so that what follows strikes in the
    // middle of a file.
    const startAndStall = async () => {
      hub.fault = { only: "dit_sm-sfx", stallAfterBytes: 100_000 };
      await app.api.post("/api/onboarding/start");
      await expect
        .poll(() => progressOf(app, SFX))
        .toMatchObject({ status: "downloading", bytesDownloaded: 100_000 });
    };

    await startAndStall();
    // The stall hits the small effects model, when the first of the three is already complete. The
    // cancel must keep that one.
    expect(await app.api.post("/api/onboarding/cancel")).toMatchObject({
      phase: "cancelled",
      plan: { models: [{ installed: true }, { installed: false }, { installed: false }] },
    });

    hub.fault = { refuse: 403 };
    expect(await runSetup(app)).toMatchObject({ phase: "failed", needsAccess: true });

    await startAndStall();
    // The download is still hanging, and yet the application has to end in good order.
    expect(await app.quit()).toBe(0);

    hub.fault = {};
    await app.start();
    await app.api.put("/api/models/huggingface", { token: "hf_secret" });
    expect(await runSetup(app)).toMatchObject({ phase: "complete", needsAccess: false });
    expect(hub.downloads.at(-1)?.token).toBe("hf_secret");
    // The hub's list spans every attempt above. One entry means that the finished file outlived
    // the cancel, the refusal and the quit.
    expect(hub.downloads.filter(({ path }) => path.includes("t5gemma"))).toHaveLength(1);
    expect(app.log() + app.process.output).not.toContain("hf_secret");
  });
});

describe("models", () => {
  it("fetches only the rest of a file after the plug was pulled", async () => {
    const { app, hub } = await launchWithHub();
    hub.fault = STALL;
    await app.api.post(`/api/models/${MUSIC}/download`);
    const blobs = join(app.home, "Tolmira/Models/_blobs/sha256");
    // Waits for a blob of exactly the stalled size while the latest request is for the stalled
    // file. A file may vanish between listing and measuring, which then counts as no match instead
    // of throwing.
    await until("the beginning of the file", () =>
      readdirSync(blobs).some(
        (name) =>
          statSync(join(blobs, name), { throwIfNoEntry: false })?.size === STALL.stallAfterBytes &&
          hub.downloads.at(-1)?.path.includes(STALL.only),
      ),
    );
    await app.kill();

    hub.fault = {};
    // Emptied so that the list below holds just what is fetched after the restart.
    hub.requests.length = 0;
    await app.start();
    expect((await viewOf(app, MUSIC)).installState).toBe("stale");
    expect((await installModel(app, MUSIC)).status).toBe("installed");
    // One entry, starting at byte 100,000: finished files are not fetched again, and the broken
    // one goes on where it stopped.
    expect(hub.downloads).toEqual([
      { path: expect.stringContaining(STALL.only), range: expect.stringMatching(/^bytes=100000-/) },
    ]);
    await expectToGenerate(app, MUSIC);
  });

  it("keeps no trace of a wrong byte, shares files, and deletes only what is a model's own", async () => {
    const { app, hub } = await launchWithHub();
    const before = await storedBytes(app);

    hub.fault = { only: "same_s_encoder", wrongByte: true };
    expect(await installModel(app, MUSIC)).toMatchObject({
      status: "failed",
      errorCode: "validation",
    });
    expect((await viewOf(app, MUSIC)).installState).toBe("missing");
    // The same total as before means that the model's other files have gone too, not just the
    // damaged one.
    expect(await storedBytes(app)).toBe(before);
    await expectToGenerate(app, MEDIUM);

    hub.fault = {};
    await installModel(app, MUSIC);
    const withMusic = await storedBytes(app);
    const { bytesTotal } = await installModel(app, SFX);
    // Most of the second model must already be there through the first. If its files come to 100
    // bytes, fewer than 50 may be added.
    expect((await storedBytes(app)) - withMusic).toBeLessThan(bytesTotal / 2);

    await app.api.delete(`/api/models/${MUSIC}`);
    // Works only if the deletion spared the files that both models use.
    await expectToGenerate(app, SFX);
  });

  it("can be cancelled and started again at once, as often as one likes", async () => {
    const { app, hub } = await launchWithHub();
    const path = `/api/models/${MUSIC}/download`;
    hub.fault = STALL;
    for (let round = 0; round < 10; round++) {
      await app.api.post(path);
      // From 0 to 18 requests delay the cancel, so that it meets the download at a different point
      // in each round.
      for (let look = 0; look < round * 2; look++) await app.api.get(path);
      expect(await app.api.post(`${path}/cancel`)).toMatchObject({ status: "cancelled" });
    }
    hub.fault = {};
    expect((await installModel(app, MUSIC)).status).toBe("installed");
    // A reservation that was left behind would refuse this.
    await expectToGenerate(app, MUSIC);
  });

  it("move to another folder and back, and the engine finds them each time", async () => {
    const app = await launch();
    const drive = temporaryFolder();
    // Not awaited yet: the call waits for a folder to be picked, which happens on the next line.
    // Awaiting it here would block for good.
    const move = app.mainWindow.evaluate(() => window.electronAPI?.selectModelStorageLocation?.());
    await app.pickPath(drive);
    expect(await move).toMatchObject({ status: "updated", moved: true });
    expect((await viewOf(app, MEDIUM)).storagePath).toBe(join(drive, "Tolmira/Models", MEDIUM));
    await expectToGenerate(app, MEDIUM);

    await app.mainWindow.evaluate(() => window.electronAPI?.resetModelStorageLocation?.());
    // Inside the home folder the path is shown with a tilde, and on the other drive in full.
    expect((await viewOf(app, MEDIUM)).storagePath).toBe(`~/Tolmira/Models/${MEDIUM}`);
    await expectToGenerate(app, MEDIUM);
  });
});

/**
 * Gives back the first status that is no longer running, be it complete, failed or cancelled.
 */
async function runSetup({ api }: Application) {
  await api.post("/api/onboarding/start");
  return until("setup to end", async () => {
    const status = await api.get<OnboardingStatus>("/api/onboarding");
    return !onboardingIsRunning(status.phase) && status;
  });
}

async function installModel(app: Application, modelId: string) {
  await app.api.post(`/api/models/${modelId}/download`);
  return until(`the install of ${modelId} to end`, async () => {
    const progress = await progressOf(app, modelId);
    return !isActiveDownloadStatus(progress.status) && progress;
  });
}

async function expectToGenerate({ api }: Application, modelId: string) {
  const request = { kind: "stable-audio", modelId, prompt: "A soft bell", seconds: 1 };
  const { id } = await api.post<PublicInferenceJob>("/api/inference", request);
  // A job that fails does not end the poll early; it shows up as a timeout with the last status.
  await expect.poll(() => api.get(`/api/inference/${id}`)).toMatchObject({ status: "completed" });
}

function progressOf({ api }: Application, modelId: string) {
  return api.get<ModelDownloadProgress>(`/api/models/${modelId}/download`);
}

function viewOf({ api }: Application, modelId: string) {
  return api.get<ModelView>(`/api/models/${modelId}`);
}

/**
 * Takes the application's own count from the settings, not a measurement of the disk.
 */
async function storedBytes({ api }: Application) {
  return (await api.get<SettingsView>("/api/settings")).modelStorage.storedBytes;
}
