/*
 * Tests the two halves of a clip's waveform: how peaks are gathered into bars, and how missing
 * peaks are computed in a worker. The second test runs the real worker script inside a fake
 * worker, so request, computation and reply are all exercised.
 */
import { renderHook, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import WORKER_SOURCE from "../../playback/engine/peak-worker-script.js?raw";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { levelsOfBars, useSourcePeaks } from "./clip-peaks";

// 55,000 / 3.675 is about 14,965.99, so the hit belongs to bar 14,965. The next bar also begins at
// that peak, and `indexOf` takes the first.
it("keeps a hit under its bar where a bar is no whole number of peaks", () => {
  const amplitudes = new Float32Array(60_000);
  amplitudes[55_000] = 1;
  expect(levelsOfBars(amplitudes, 3.675).indexOf(1)).toBe(Math.floor(55_000 / 3.675));
});

it("computes the peaks of a clip that has none from a copy, and ends the worker with the view", async ({
  onTestFinished,
}) => {
  const terminate = vi.fn();
  class ScriptWorker {
    onmessage = (_: { data: unknown }) => {};
    readonly terminate = terminate;
    postMessage(request: unknown, transfer: ArrayBuffer[]) {
      const scope = {
        onmessage: (_: { data: unknown }) => {},
        // Replies later, as a real worker would, and looks up `onmessage` only then.
        postMessage: (data: unknown) => setTimeout(() => this.onmessage({ data })),
      };
      // Runs the script with `scope` as its `self`, which gives `scope` the script's message
      // handler.
      new Function("self", WORKER_SOURCE)(scope);
      // Transferring detaches the sender's buffers, as a real `postMessage` does. Had the hook
      // sent the clip's own samples, their length would now be 0.
      scope.onmessage({ data: structuredClone(request, { transfer }) });
    }
  }
  vi.stubGlobal("Worker", ScriptWorker);
  onTestFinished(() => void vi.unstubAllGlobals());

  const samples = Float32Array.of(0, -0.5);
  const audio = { numberOfChannels: 1, length: 2, sampleRate: 4, getChannelData: () => samples };
  const clip = { audioBuffer: audio } as unknown as TimelineClip;
  const { result, unmount } = renderHook(() => useSourcePeaks(clip));
  await waitFor(() => expect(result.current?.amplitudes[0]?.[1]).toBeCloseTo(0.5));
  // Two samples need one sample per peak, and at a rate of 4 that is 0.25 seconds. The length of 2
  // shows that the original was left intact.
  expect([result.current?.secondsPerPeak, samples.length]).toEqual([0.25, 2]);
  unmount();
  expect(terminate).toHaveBeenCalledOnce();
});
