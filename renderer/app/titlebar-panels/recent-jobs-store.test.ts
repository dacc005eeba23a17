/*
 * Exercises the store behind the history of generations, and the wording of a job's status line.
 * Each store test replaces a few API calls, opens the store and moves fake time forward by one
 * polling interval at a time. Together they cover when listeners are told, which errors outlast a
 * poll and when a preview is let go.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { LYRIA_CLIP_MODEL_ID } from "../../../shared/lyria";
import { ApiError } from "../../api/api-client";
import { jobStatusLine, recentJobsApi } from "./recent-jobs";
import { RecentJobsStore } from "./recent-jobs-store";
import { recentJob } from "./testing/recent-job";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Calls that aren't overridden keep their real implementation. Closing is registered with the
 * test, so polling ends even if an assertion throws, and advancing by 0 ms lets the first load
 * settle.
 */
async function openStore(api: Partial<typeof recentJobsApi>) {
  const store = new RecentJobsStore({ api: { ...recentJobsApi, ...api } });
  const close = store.open();
  onTestFinished(close);
  await vi.advanceTimersByTimeAsync(0);
  return { store, close };
}
/**
 * The step has to match the store's polling interval; each call is expected to trigger one further
 * list request.
 */
const nextPoll = () => vi.advanceTimersByTimeAsync(2000);
const roomyDisk = { ensureDiskSpaceForGeneration: async () => true, reportGenerationRefusal() {} };

it("shows the list while the service wakes, tells nobody of an unchanged one, and stops when closed", async () => {
  const jobs = Array.from({ length: 12 }, () => recentJob({ status: "running" }));
  // Each poll returns equal but newly made objects, so the silent listener shows that the store
  // compares contents and not identity.
  const list = vi.fn(async () => structuredClone(jobs));
  // This promise never settles, which shows that the list doesn't wait for the service to wake.
  const wakeService = vi.fn(() => new Promise(() => {}));
  const { store, close } = await openStore({ list, wakeService });
  expect(store.state.current.jobs).toEqual(jobs);
  expect(wakeService).toHaveBeenCalledOnce();

  const listener = vi.fn();
  store.state.subscribe(listener);
  await nextPoll();
  close();
  await nextPoll();
  // One request comes from opening and one from the first poll; the interval after closing adds
  // none.
  expect(list).toHaveBeenCalledTimes(2);
  expect(listener).not.toHaveBeenCalled();
});

it("forgets a failed poll at the next good one, but keeps what the user's own action met", async () => {
  const job = recentJob({ status: "failed" });
  const list = vi.fn(async () => [job]);
  // A 503 from an action is expected in both actionError and statusError. The good poll at the end
  // clears loadError alone.
  const retry = () => Promise.reject(new ApiError(503, { error: "The service is away." }));
  const { store } = await openStore({ list, retry });
  await store.retry(job, roomyDisk);

  list.mockRejectedValueOnce(new Error("Failed to fetch"));
  await nextPoll();
  expect(store.state.current).toMatchObject({ jobs: [job], loadError: "Failed to fetch" });
  await nextPoll();
  expect(store.state.current).toMatchObject({
    loadError: null,
    actionError: "The service is away.",
    statusError: "The service is away.",
    busyJobId: null,
  });
});

// The playback is kept from before the poll, to show that it is retired as well as removed from
// the state.
it("drops the player of a job that has left the list", async () => {
  const job = recentJob();
  const list = vi.fn(async () => [job]);
  const { store } = await openStore({ list, audio: async () => new Blob() });
  await store.play(job);
  const { playback, url } = store.state.current.preview ?? {};
  expect([playback?.isCurrent(), url]).toEqual([true, expect.stringMatching(/^blob:/)]);

  list.mockResolvedValue([]);
  await nextPoll();
  expect([store.state.current.preview, playback?.isCurrent()]).toEqual([null, false]);
});

// A progress of 0.426 is rounded to 43%, and attempt 1 reads "attempt 2" because attempts count
// from zero. A queued job shows its preparation's 30% while that runs and plain "Queued" once it
// is completed. An interrupted job drops its percentage.
it.each([
  [{ status: "running", progress: 0.426, attempt: 1 }, "Running · 43% · attempt 2"],
  [{ status: "dispatching", executionBackend: "stability" }, "Starting"],
  [
    { status: "queued", progress: 0, preparation: { status: "running", progress: 0.3 } },
    "Preparing prompt · 30%",
  ],
  [
    {
      status: "queued",
      modelId: LYRIA_CLIP_MODEL_ID,
      executionBackend: "gemini",
      preparation: { status: "completed", progress: 1 },
    },
    "Queued",
  ],
  [{ status: "interrupted", progress: 0.5 }, "Interrupted"],
] as const)("words %j as %s", (change, line) => {
  expect(jobStatusLine(recentJob(change))).toBe(line);
});
