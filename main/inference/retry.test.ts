/*
 * Runs `retryInferenceJobAsNew` on stored jobs and on jobs that a fake sidecar has really
 * generated. The tests fall along the fork in that function: a job without usable audio comes back
 * under a new id with `retryOf` set, while a job whose WAV file is there but whose peaks failed
 * comes back under its own id. The second group makes that state with `publishedWithoutPeaks` or a
 * failing write, then changes one condition such as disk space, a cancellation, the library folder
 * or the caller, and looks at the stored row, the files and the pause of the queue.
 */
import { randomUUID } from "node:crypto";
import { rmdirSync } from "node:fs";
import { open } from "node:fs/promises";
import { describe, expect, it, vi } from "vitest";
import { deferred } from "../frame/waiting";
import { modelRevisionRootAbs } from "../models/store/store";
import { saveAppPreferences } from "../services/app-preferences";
import { setSetting } from "../storage/settings";
import { removableDrive } from "../storage/testing/removable-drive";
import { withGeneratedArtifactLock } from "./artifacts/generated-artifact-lock";
import { cancelInferenceJob } from "./cancellation";
import { getInferenceQueueStatus } from "./generate-service";
import { NO_SPACE_TO_GENERATE } from "./inference-errors";
import { requireInferenceJob } from "./jobs/job-store";
import { toPublicInferenceError } from "./jobs/public-job";
import { retryInferenceJobAsNew } from "./retry";
import { obstructPeaks } from "./testing/fake-sidecar";
import { storedJob, storedVariation } from "./testing/stored-jobs";
import {
  ended,
  eventually,
  generate,
  generatedFiles,
  MUSIC_MODEL,
  notices,
  useTestEngine,
} from "./testing/test-engine";

const engine = useTestEngine();

/**
 * Only writes a row. No generation has run for it, so the retry finds nothing to repair and has to
 * queue an attempt.
 */
const failedJob = (overrides = {}) => storedJob({ status: "failed" }, overrides);

it("runs the same request again for the same variation, on the model as it is now", async () => {
  const { owner } = await storedVariation();
  const previous = await failedJob(owner);
  // A job that belongs to a variation is refused unless the caller says that it acts for the
  // project.
  await expect(retryInferenceJobAsNew(previous.id)).rejects.toMatchObject({
    code: "project_owned",
  });

  const attempt = await retryInferenceJobAsNew(previous.id, { allowProjectWorkflow: true });
  // `attempt` is the previous count plus one, so 1 means that the stored job stood at 0. The
  // request is the old one except for `weightsPath`, which is looked up again.
  expect(await ended(attempt)).toMatchObject({
    status: "completed",
    retryOf: previous.id,
    attempt: 1,
    variationId: owner.sampleVariationId,
    request: { ...previous.request, weightsPath: modelRevisionRootAbs(MUSIC_MODEL) },
  });
  expect(await notices()).toMatchObject([{ title: "Sample variation ready" }]);
});

it("is refused when the model has been removed", async () => {
  const previous = await failedJob({ modelId: "stable-audio-3-medium" });
  await expect(retryInferenceJobAsNew(previous.id)).rejects.toMatchObject({
    status: 409,
    code: "model_not_installed",
  });
});

describe("of a job whose peaks failed", () => {
  // What blocks the peaks is an empty folder at their path, which is why `rmdirSync` can clear it.
  // The caller gets that as a function, so each test decides whether the repair meets the obstacle
  // or not.
  async function publishedWithoutPeaks() {
    engine.sidecar.next(obstructPeaks);
    const job = await ended(await generate());
    return { ...job, clearTheWay: () => rmdirSync(`${job.outputPath}.peaks.dat`) };
  }

  it("names a full disk, and repairs it when there is room again", async () => {
    // `node:fs/promises` doesn't export the class of its file handles, so the prototype is taken
    // from an open one. The spy on it then catches `writeFile` on other handles too.
    const anyFile = await open(import.meta.filename);
    const write = vi.spyOn(Object.getPrototypeOf(anyFile), "writeFile");
    await anyFile.close();
    // Stays in force until `mockRestore`, so that both the first finalization and the retry run
    // into the full disk.
    write.mockRejectedValue(Object.assign(new Error("write failed"), { code: "ENOSPC" }));
    const { id } = await ended(await generate());
    // Reads the row again at each call, since the retry may have changed it in between.
    const shown = async () => toPublicInferenceError(await requireInferenceJob(id))?.message;
    expect(await shown()).toBe(NO_SPACE_TO_GENERATE);

    // The refusal has a status of its own, 507, and the failed repair leaves the message of the
    // job as it was.
    await expect(retryInferenceJobAsNew(id)).rejects.toMatchObject({ status: 507 });
    expect(await shown()).toBe(NO_SPACE_TO_GENERATE);

    write.mockRestore();
    expect(await retryInferenceJobAsNew(id)).toMatchObject({ id, status: "completed" });
  });

  it("repairs it in place once that can be done, and lifts the pause it caused", async () => {
    const job = await publishedWithoutPeaks();
    // The folder is still in the way, so the repair fails as the first finalization did. The job
    // must keep its error code, or the next retry would no longer take it for one that can be
    // repaired.
    await expect(retryInferenceJobAsNew(job.id)).rejects.toThrow("finalization failed");
    expect((await requireInferenceJob(job.id)).errorCode).toBe("artifact_finalization_failed");
    expect(getInferenceQueueStatus().dispatchPaused).toBe(true);

    job.clearTheWay();
    // The same id and the seed of the first run show that the old audio was completed.
    // `recoveredArtifact` marks a result that came about by repair.
    expect(await retryInferenceJobAsNew(job.id)).toMatchObject({
      id: job.id,
      status: "completed",
      result: { seed: 7, recoveredArtifact: true },
    });
    expect(generatedFiles(job)).toEqual([".wav", ".wav.peaks.dat"]);
    // Still the one submission of the first run: the repair didn't ask the sidecar to generate
    // again.
    expect(engine.sidecar.submissions).toHaveLength(1);
    expect(getInferenceQueueStatus().dispatchPaused).toBe(false);
  });

  it("can be cancelled while it repairs", async () => {
    const job = await publishedWithoutPeaks();
    job.clearTheWay();
    const peaksMayBegin = deferred();
    // Holding the lock of this output stops the repair halfway. The promise isn't awaited, because
    // it settles only after `peaksMayBegin` is resolved further down.
    void withGeneratedArtifactLock(`${job.outputPath}`, () => peaksMayBegin.promise);
    const retrying = retryInferenceJobAsNew(job.id);
    // The repair has to have taken the job up first. A cancellation sent earlier would meet a job
    // that had already ended.
    await eventually(async () =>
      expect((await requireInferenceJob(job.id)).status).toBe("running"),
    );
    // Awaited before the lock is let go, so that the repair goes on with a job that is already
    // cancelled and has to notice it.
    await cancelInferenceJob(job.id);
    peaksMayBegin.resolve();

    await expect(retrying).rejects.toMatchObject({ status: 409, code: "cancelled" });
    expect((await requireInferenceJob(job.id)).status).toBe("cancelled");
    // Asked without a job, to show that the WAV file has gone as well and not just the peaks.
    expect(generatedFiles()).toEqual([]);
    expect(getInferenceQueueStatus().dispatchPaused).toBe(false);
  });

  it("generates anew when its drive has been given up for the default folder", async () => {
    const drive = removableDrive();
    // Set before the job is generated, so that its audio lies on the drive. Unplugging and then
    // choosing the default folder is what makes the old place count as given up.
    setSetting("activeLibraryStorageLocation", drive.base);
    const job = await publishedWithoutPeaks();
    drive.unplug();
    setSetting("activeLibraryStorageLocation", null);
    expect((await ended(await retryInferenceJobAsNew(job.id))).status).toBe("completed");
  });

  it("generates anew for an MCP client, if MCP is switched on", async () => {
    const job = await publishedWithoutPeaks();
    // Both calls send the same identity. The first is refused before a row is inserted, so the
    // second can still use it.
    const mcpRequest = { requestId: randomUUID(), digest: "d".repeat(64) };
    const retry = () => retryInferenceJobAsNew(job.id, { mcpRequest });
    await expect(retry()).rejects.toMatchObject({ code: "mcp_disabled" });
    await saveAppPreferences({ mcpEnabled: true });
    // The audio could be repaired, yet a new job comes back, since an MCP request skips the repair
    // in place. Its source is "mcp" although the first job wasn't asked for that way.
    expect(await retry()).toMatchObject({ retryOf: job.id, submissionSource: "mcp" });
  });
});
