import { existsSync, rmSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it, onTestFinished } from "vitest";
import type { HubFault, ModelHub } from "../../../platform/model-hub/hub";
import { isActiveDownloadStatus, type ModelDownloadProgress } from "../../../shared/models";
import { deferred } from "../../frame/waiting";
import { setSetting } from "../../storage/settings";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { removableDrive } from "../../storage/testing/removable-drive";
import { getModelLockEntry } from "../lock";
import { modelRoot } from "../storage-root";
import { getModelInstallState, isModelInstalled } from "../store/store";
import { modelRootAbs, StorePaths } from "../store/store-paths";
import { systemInfo } from "../testing/builders";
import { installModels } from "../testing/installed-models";
import { lockedArtifact, MUSIC, QWEN, SFX, storeListing } from "../testing/store-contents";
import { startTestHub } from "../testing/test-hub";
import { ModelInstaller } from "./download-manager";

const IN_PROGRESS = "A download is already in progress for this model.";
const PATIENT = { timeout: 30_000, interval: 5 };
const STALL = { only: "t5gemma", stallAfterBytes: 1000 };

let hub: ModelHub;
let installer: ModelInstaller;
let system = systemInfo();

beforeEach(async () => {
  await privateDataHome();
  hub = await startTestHub();
  system = systemInfo();
  installer = new ModelInstaller({ readSystem: () => system });
  onTestFinished(() => installer.shutdown());
});

async function install(modelId: string) {
  await installer.startDownload(modelId);
  return installer.waitForModelDownload(modelId);
}

/** Starts `MUSIC` and lets it hang in its last file. */
async function startStalled(onFinished?: () => void) {
  hub.fault = STALL;
  await installer.startDownload(MUSIC, { onFinished });
  await expect
    .poll(() => installer.getDownloadProgress(MUSIC), PATIENT)
    .toMatchObject({ filesCompleted: 3, currentFileBytesDownloaded: 1000 });
  hub.fault = {};
}

/** Looks at every turn of the event loop, so no phase that waits for the disk is missed. */
async function eachTurnUntil(isReached: (progress: ModelDownloadProgress) => boolean) {
  while (!isReached(installer.getDownloadProgress(MUSIC))) {
    expect(installer.getDownloadProgress(MUSIC).status).toSatisfy(isActiveDownloadStatus);
    await new Promise(setImmediate);
  }
}

describe("an install", () => {
  it("tells how far it has come", async () => {
    const { totalBytes } = getModelLockEntry(MUSIC);
    const last = lockedArtifact(MUSIC, "t5gemma");
    expect(installer.getDownloadProgress(MUSIC).status).toBe("idle");
    await startStalled();

    const progress = installer.getDownloadProgress(MUSIC);
    expect(progress).toMatchObject({
      status: "downloading",
      activity: "downloading",
      currentFile: `${last.repo}/${last.path}`,
      currentFileBytesTotal: last.size,
      bytesDownloaded: totalBytes - last.size + 1000,
      bytesTotal: totalBytes,
      filesTotal: 4,
    });
    expect(progress.bytesPerSecond).toBeGreaterThan(0);
    expect(isModelInstalled(MUSIC)).toBe(false);
  });

  it("waits its turn, and fetches a shared file only once", async () => {
    await installer.startDownload(MUSIC, { accessToken: "hf_token" });
    expect(await installer.startDownload(SFX)).toMatchObject({ status: "queued" });
    await expect(installer.startDownload(SFX)).rejects.toThrow(IN_PROGRESS);

    const { totalBytes } = getModelLockEntry(SFX);
    expect(await installer.waitForModelDownload(SFX)).toMatchObject({
      status: "installed",
      bytesDownloaded: totalBytes,
      filesCompleted: 4,
      activity: null,
      bytesPerSecond: 0,
    });
    expect([MUSIC, SFX].map(isModelInstalled)).toEqual([true, true]);
    expect(hub.downloads.map(({ token }) => token)).toEqual([
      ...Array(4).fill("hf_token"),
      undefined,
    ]);
  });

  it("repairs a damaged install with one download", async () => {
    installModels(MUSIC);
    truncateSync(new StorePaths().blobPathAbs(lockedArtifact(MUSIC, "dit").sha256), 5);
    await install(MUSIC);
    expect(isModelInstalled(MUSIC)).toBe(true);
    expect(hub.downloads).toHaveLength(1);
  });

  it.each<[HubFault, string, RegExp]>([
    [{ wrongByte: true }, "validation", /^SHA-256 mismatch for MLX\/dit_sm-sfx/],
    [{ refuseBytes: 403 }, "auth", /^Hugging Face denied model access/],
    [{ refuse: 404 }, "hub", /^Download failed\. Diagnostic ID: [\da-f-]{36}$/],
    [{ cutAfterBytes: 1000 }, "hub", /^Hugging Face can’t be reached\./],
  ])("leaves no trace after %j, and works the next time", async (fault, errorCode, error) => {
    installModels(MUSIC);
    const before = storeListing();
    hub.fault = fault;
    expect(await install(SFX)).toMatchObject({
      status: "failed",
      errorCode,
      error: expect.stringMatching(error),
    });
    expect(storeListing()).toEqual(before);

    hub.fault = {};
    const again = await install(SFX);
    expect([again.status, again.error, again.errorCode]).toEqual(["installed", null, undefined]);
  });

  it("keeps what is left of an earlier install when the repair fails", async () => {
    installModels(MUSIC);
    rmSync(new StorePaths().blobPathAbs(lockedArtifact(MUSIC, "t5gemma").sha256));
    const before = getModelInstallState(MUSIC);
    await hub.close();
    expect((await install(MUSIC)).status).toBe("failed");
    expect(getModelInstallState(MUSIC)).toEqual(before);
    expect(
      storeListing(join(modelRootAbs(), MUSIC)).filter((name) => name.endsWith(".npz")),
    ).toHaveLength(4);
  });

  it("fails when the drive is pulled, and turns to no other folder", async () => {
    const drive = removableDrive();
    setSetting("activeModelStorageLocation", drive.base);
    hub.fault = { bytesPerSecond: 5_000_000 };
    await installer.startDownload(MUSIC);
    await eachTurnUntil(({ bytesDownloaded }) => bytesDownloaded > 0);
    drive.unplug();

    expect((await installer.waitForModelDownload(MUSIC)).status).toBe("failed");
    await expect(installer.startDownload(MUSIC)).rejects.toThrow("cannot reach the model storage");
    expect([existsSync(drive.base), storeListing(modelRoot.defaultRootAbs())]).toEqual([false, []]);
  });

  it("asks again whether the machine fits when its turn has come", async () => {
    await startStalled();
    await installer.startDownload(QWEN);
    system = systemInfo({ isAppleSilicon: false, freeDiskBytes: 0 });
    installer.cancelDownload(MUSIC);
    expect(await installer.waitForModelDownload(QWEN)).toMatchObject({
      errorCode: "incompatible",
      error: "Requires Apple Silicon. Needs roughly 2 GB of free disk at ~/Tolmira/Models.",
    });
  });
});

describe("cancelling", () => {
  it("finishes a waiting job at once, and a running one after its clean-up", async () => {
    const finished: string[] = [];
    await startStalled(() => finished.push(MUSIC));
    await installer.startDownload(QWEN, { onFinished: () => finished.push(QWEN) });

    for (const modelId of [QWEN, MUSIC, QWEN]) {
      expect(installer.cancelDownload(modelId)).toMatchObject({
        status: "cancelled",
        error: "Download cancelled.",
      });
    }
    expect([finished, installer.hasActiveModelInstall()]).toEqual([[QWEN], true]);

    expect((await installer.waitForModelDownload(MUSIC)).status).toBe("cancelled");
    expect([finished, installer.hasActiveModelInstall()]).toEqual([[QWEN, MUSIC], false]);
    expect(storeListing()).toEqual(["_blobs", "_blobs/sha256"]);
  });

  it("ends the wait for a hub that never answers", async () => {
    hub.fault = { silent: true };
    await installer.startDownload(MUSIC);
    await expect.poll(() => hub.requests, PATIENT).toHaveLength(1);
    installer.cancelDownload(MUSIC);
    expect((await installer.waitForModelDownload(MUSIC)).status).toBe("cancelled");
  });

  it.each<[string, (progress: ModelDownloadProgress) => boolean]>([
    ["verifies", ({ activity, filesCompleted }) => activity === "verifying" && filesCompleted > 0],
    ["connects", ({ activity }) => activity === "connecting"],
    ["streams", ({ currentFileBytesDownloaded: bytes }) => bytes > 0],
    ["commits", ({ status }) => status === "finalizing"],
  ])("while it %s, two immediate starts make one new job", async (_phase, isReached) => {
    const outcomes: string[] = [];
    const onFinished = () => outcomes.push(installer.getDownloadProgress(MUSIC).status);
    await installer.startDownload(MUSIC, { onFinished });
    await eachTurnUntil(isReached);
    installer.cancelDownload(MUSIC);

    const start = () => installer.startDownload(MUSIC, { onFinished });
    expect(await Promise.allSettled([start(), start()])).toMatchObject([
      { value: { status: "queued", bytesDownloaded: 0, error: null } },
      { reason: { message: IN_PROGRESS } },
    ]);
    await installer.waitForModelDownload(MUSIC);
    expect(outcomes).toEqual(["cancelled", "installed"]);
    expect(isModelInstalled(MUSIC)).toBe(true);
  });

  it("comes too late once the manifest is being written, and says so", async () => {
    await installer.startDownload(MUSIC);
    await eachTurnUntil(() => isModelInstalled(MUSIC));
    expect(installer.cancelDownload(MUSIC).status).toBe("cancelled");
    expect(await installer.waitForModelDownload(MUSIC)).toMatchObject({
      status: "installed",
      error: null,
    });
  });
});

describe("shutdown", () => {
  it("stops every job, and refuses a start that was waiting for a cancelled one", async () => {
    await startStalled();
    await installer.startDownload(QWEN);
    installer.cancelDownload(MUSIC);
    const restart = installer.startDownload(MUSIC).catch((error) => error.message);

    await installer.shutdown();

    expect(await restart).toBe("Model downloads are shutting down.");
    expect(installer.getDownloadProgress(QWEN).status).toBe("cancelled");
    expect(installer.hasActiveModelInstall()).toBe(false);
  });

  it("fails while a job won't stop, and succeeds once it has", async () => {
    const stuck = new ModelInstaller({ readSystem: systemInfo, shutdownTimeoutMs: 10 });
    const asked = deferred();
    const answer = deferred<Response>();
    const deafFetch = () => {
      asked.resolve();
      return answer.promise;
    };
    await stuck.startDownload(MUSIC, { fetch: deafFetch });
    await asked.promise;

    await expect(stuck.shutdown()).rejects.toThrow("Model downloads did not stop before timeout");
    answer.resolve(Response.error());
    await stuck.waitForModelDownload(MUSIC);
    await stuck.shutdown();
  });
});
