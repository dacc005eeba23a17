/*
 * Checks the probes against fake browser classes, one test for workers and object URLs and one for
 * audio sources. `install` puts the fakes in place, starts the probes on top of them and answers a
 * function that reads the latest snapshot.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import type { EditorSpikeProbeSnapshot } from "../../../shared/editor-spike";
import peakWorkerScript from "../../playback/engine/peak-worker-script.js?raw";
import { installEditorSpikeProbes } from "./probes";

// A passing self-test sees none of this, so it would never notice a probe that has gone blind.

class FakeWorker extends EventTarget {
  terminate() {}
}

class FakeContext {
  /**
   * Fixes the clock, so a start scheduled for 2.5 is 0.5 seconds late.
   */
  currentTime = 2;
  createBufferSource() {
    return Object.assign(new EventTarget(), { start() {}, stop() {} });
  }
}

/**
 * The fakes must be stubbed first, since the probes wrap whatever globals they find when
 * installed.
 */
function install() {
  vi.stubGlobal("Worker", FakeWorker);
  vi.stubGlobal("BaseAudioContext", FakeContext);
  let snapshot: EditorSpikeProbeSnapshot | undefined;
  const restore = installEditorSpikeProbes((next) => {
    snapshot = next;
  });
  onTestFinished(() => {
    // Undone in reverse order: the probes put the fakes back, then the stubs give way to the real
    // globals.
    restore();
    vi.unstubAllGlobals();
  });
  return () => snapshot;
}

it("counts the workers that compute peaks, and no others", async () => {
  const snapshot = install();
  // This script has none of the words that mark a peak worker, so it must not show up in the
  // counts below.
  new Worker(URL.createObjectURL(new Blob(["postMessage(1)"]))).terminate();
  const url = URL.createObjectURL(new Blob([peakWorkerScript]));
  const worker = new Worker(url);
  worker.dispatchEvent(new Event("message"));
  // The probe reads the blob's text asynchronously, so the worker is recognised only some time
  // after it was made.
  await expect.poll(snapshot).toMatchObject({
    workersCreated: 1,
    workerMessages: 1,
    workersTerminated: 0,
    activePeakObjectUrls: 1,
  });

  worker.terminate();
  URL.revokeObjectURL(url);
  expect(snapshot()).toMatchObject({ workersTerminated: 1, activePeakObjectUrls: 0 });
});

it("remembers that two sources once overlapped, and how late the last one began", () => {
  const snapshot = install();
  const context = new BaseAudioContext();
  const [first, second] = [context.createBufferSource(), context.createBufferSource()];
  first.start();
  second.start(2.5, 0.25);
  first.stop();
  // Ends without a call to `stop`, so the number of stops stays at 1 while no source remains
  // active.
  second.dispatchEvent(new Event("ended"));
  expect(snapshot()).toMatchObject({
    activeAudioSources: 0,
    audioSourceStops: 1,
    maxConcurrentAudioSources: 2,
    lastAudioSourceOffsetSeconds: 0.25,
    lastAudioSourceScheduleDelaySeconds: 0.5,
  });
});
