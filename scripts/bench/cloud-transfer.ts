// The largest audio on its way to and from the providers, against what Node needs for the same bytes.
import { fork } from "node:child_process";
import { once } from "node:events";
import { createWriteStream, mkdtempSync, rmSync } from "node:fs";
import { type IncomingMessage, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import { generateLyria } from "../../main/inference/cloud/gemini-cloud";
import {
  pollStabilityResult,
  submitStabilityGeneration,
} from "../../main/inference/cloud/stability-cloud";
import { STAND_IN_KEYS } from "../../platform/cloud/cloud";
import { compare, elapsedMs, median, printRatio } from "./support/measure";

const MAX_BUFFERS_MB = 16;
const KEY = STAND_IN_KEYS.stability;
/**
 * The measured calls take a signal, but the controller is not kept, so nothing here can abort
 * them.
 */
const { signal } = new AbortController();

/**
 * The answering server has a process of its own, so that its buffers and its turns stay out of the
 * figures taken here. Its first message is an object of environment variables, among them the
 * address that `bareRequest` reads, so no request may go out before it has come.
 */
const cloud = fork(new URL("support/large-answer-cloud.ts", import.meta.url));
Object.assign(process.env, (await once(cloud, "message"))[0]);
const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
const path = join(folder, "take.partial");
try {
  const times = await compare({ download, barePipe });
  printRatio("380 s coming down, against a bare pipe", times.download, times.barePipe, 1.5);
  printRatio("Buffers held by the download", await heldMb(download), MAX_BUFFERS_MB, 1, "MB");
  // The upload sends the file which the download before it left at `path`, so the two lines cannot
  // change places.
  printRatio("Buffers held by the upload", await heldMb(upload), MAX_BUFFERS_MB, 1, "MB");

  const json = await text(await bareRequest("POST", "/v1beta/interactions"));
  // Parsed once without a clock, so that the first timed round does not also bear the cost of a
  // first run.
  JSON.parse(json);
  const turns: number[] = [];
  const parses: number[] = [];
  for (let round = 0; round < 3; round++) {
    globalThis.gc?.();
    parses.push(await elapsedMs(() => JSON.parse(json)));
    turns.push(await longestTurnMs(() => generateLyria(KEY, "lyria-3.5", "a song", signal)));
  }
  const what = "The longest turn for the largest Lyria answer, against parsing it";
  printRatio(what, median(turns), median(parses), 1.5);
} finally {
  // The closed channel is the one sign the child gets that the work is over. While the child runs,
  // this process does not end by itself either.
  cloud.disconnect();
  rmSync(folder, { recursive: true });
}

function download() {
  rmSync(path, { force: true });
  return pollStabilityResult(KEY, "id", path, signal);
}

async function barePipe() {
  rmSync(path, { force: true });
  await pipeline(await bareRequest("GET", "/v2beta/audio/results/id"), createWriteStream(path));
}

function upload() {
  const settings = { prompt: "rain", seconds: 1, seed: 1, steps: 8, cfg: 1 };
  const source = { audioInputPath: path, audioInputStrength: 0.5 };
  return submitStabilityGeneration(KEY, { ...settings, ...source }, `${path}.unused`, signal);
}

/**
 * `once` rejects if the request emits an error, so a failed connection ends the benchmark instead
 * of leaving it to wait. The request has no body, even as a POST.
 */
async function bareRequest(method: string, address: string): Promise<IncomingMessage> {
  const sent = request(`${process.env.TOLMIRA_STABILITY_URL}${address}`, { method }).end();
  return (await once(sent, "response"))[0];
}

/** What is still held after a collection, at its highest. */
async function heldMb(work: () => Promise<unknown>) {
  const held = () => {
    // The first collection leaves the freeing of buffers to another thread. The second awaits it.
    globalThis.gc?.();
    globalThis.gc?.();
    // This counts memory outside the JavaScript heap, array buffers included. Strings and plain
    // objects on the heap do not show in it.
    return process.memoryUsage().external;
  };
  // The result is the growth over this, so buffers that were there before do not count: from 20 MB
  // to a highest 30 MB gives 10.
  const before = held();
  let highest = before;
  const sampling = setInterval(() => {
    highest = Math.max(highest, held());
    // Counted from now, or a slow collection would leave the work no time.
    sampling.refresh();
  }, 20);
  // The sampling stops on failure too, since the timer renews itself and would otherwise go on.
  await work().finally(() => clearInterval(sampling));
  return (highest - before) / 1e6;
}

async function longestTurnMs(work: () => Promise<unknown>) {
  globalThis.gc?.();
  const turns = monitorEventLoopDelay({ resolution: 1 });
  turns.enable();
  await work();
  // The monitor notes a delay when its own timer next fires. Without this pause, a long turn at
  // the very end of the work could be missed.
  await delay(5);
  turns.disable();
  // The histogram counts in nanoseconds.
  return turns.max / 1e6;
}
