/*
 * Runs the worker script and its client together in one thread, and checks the peaks,
 * cancellation, refusals and a crash. A request passes from the client through a fake worker into
 * the script, and the answer comes back through the worker's onmessage. Messages to the script and
 * the script's own turns both wait on fake timers, so nothing is computed until a test runs them.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createPeakWorkerClient, type PeakWorker, type PeakWorkerRequest } from "./peak-worker";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The real script behind the real client, with timers in place of a thread. */
function connect() {
  const answers: unknown[] = [];
  const scope = {
    onmessage: (_: { data: unknown }) => {},
    postMessage(data: unknown) {
      answers.push(data);
      worker.onmessage?.call(worker as Worker, new MessageEvent("message", { data }));
    },
  };
  const worker: PeakWorker = {
    onmessage: null,
    onmessageerror: null,
    onerror: null,
    postMessage: (data) => void setTimeout(() => scope.onmessage({ data })),
    terminate: vi.fn(),
  };
  const client = createPeakWorkerClient({
    startWorker(source) {
      // The script finds its global as the parameter self, so its handler and its answers land on
      // scope.
      new Function("self", source)(scope);
      return worker;
    },
  });
  return { client, worker, answers };
}

function request(channels: number[][], change: Partial<PeakWorkerRequest> = {}): PeakWorkerRequest {
  return {
    id: "job",
    channels: channels.map((samples) => Float32Array.from(samples).buffer),
    sourceFrameCount: channels[0]?.length ?? 0,
    sampleRate: 48_000,
    samplesPerPixel: 2,
    bits: 8,
    splitChannels: true,
    ...change,
  };
}

/**
 * Five frames at two per pixel leave one frame for the third bin, and the 2 lies beyond full scale
 * to show the clamp.
 */
const LEFT = [-1, 1, 0.5, -0.5, 2];
const RIGHT = [0, 0, 0.5, 0.5, 0];

// In the mixed case the first bin averages to -0.5 and 0.5, hence -64 and 63; the last averages 2
// and 0 to 1, hence 127.
it.each([
  {
    change: {},
    pairs: [
      [-128, 127, -64, 63, 127, 127],
      [0, 0, 63, 63, 0, 0],
    ],
  },
  { change: { splitChannels: false }, pairs: [[-64, 63, 0, 63, 127, 127]] },
  {
    change: { bits: 16, samplesPerPixel: 5 },
    pairs: [
      [-32768, 32767],
      [0, 16383],
    ],
  },
] as const)("summarises samples with $change", async ({ change, pairs }) => {
  const job = connect().client.generate(request([LEFT, RIGHT], change));
  await vi.runAllTimersAsync();
  expect((await job).toPeakData().data.map((channel) => [...channel])).toEqual(pairs);
});

it("stops a cancelled job between two turns, and finishes the other", async () => {
  const { client, answers } = connect();
  // 600 samples make 300 bins, more than one turn can fill.
  const long = [Array(600).fill(0.5)];
  const cancelled = client.generate(request(long));
  const kept = client.generate(request(long, { id: "other" }));
  // Delivered after both requests have had their first turn and before the second, so the script
  // drops the job half done and posts no answer for it.
  client.cancel("job");
  await expect(cancelled).rejects.toThrow("Peak generation cancelled");
  await vi.runAllTimersAsync();
  expect((await kept).channel(0).max_array()).toEqual(Array(300).fill(63));
  expect(answers).toMatchObject([{ id: "other" }]);
});

it.each([
  [{ id: "" }, "Peak worker request id is required"],
  [{ id: "running" }, "Peak worker request running already exists"],
  [{ samplesPerPixel: 0 }, "samplesPerPixel must be a positive safe integer"],
  [{ sourceFrameCount: 6 }, "Every channel must contain sourceFrameCount float samples"],
])("refuses %o", async (change, message) => {
  const { client } = connect();
  // Stays pending because no timer runs, which is what makes its id a duplicate for the second
  // case.
  void client.generate(request([LEFT], { id: "running" }));
  await expect(client.generate(request([LEFT], change))).rejects.toThrow(message);
});

it("fails every job when the worker crashes, and stays terminated", async () => {
  const { client, worker } = connect();
  const job = client.generate(request([LEFT]));
  // The event carries neither an error nor a message, so the client falls back to its own text.
  worker.onerror?.call(worker as Worker, new ErrorEvent("error"));
  await expect(job).rejects.toThrow("Peak worker crashed");
  await expect(client.generate(request([LEFT]))).rejects.toThrow("Peak worker terminated");
  client.terminate();
  expect(worker.terminate).toHaveBeenCalledOnce();
});
