// Six prompts and ten held notes, against the time that they play; then the heap after ten minutes.
import { perform, SIX_PROMPTS } from "../../platform/live-helper/testing/performances";
import { printRatio } from "./support/measure";

const heldNotes = [48, 52, 55, 59, 60, 64, 67, 71, 72, 76];
const { synthesiser } = perform(SIX_PROMPTS, { heldNotes });
const block = new Int16Array(2 * 480);

const before = process.cpuUsage();
const afterMinute = playAndWeigh(1);
const { user, system } = process.cpuUsage(before);
printRatio("rendering a minute", (user + system) / 1000, 60_000, 0.1);
printRatio("memory after ten minutes, against one", playAndWeigh(9), afterMinute, 1.1, "MB");

function playAndWeigh(minutes: number) {
  for (let count = 0; count < minutes * 6000; count++) synthesiser.render(block);
  globalThis.gc?.();
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return (heapUsed + arrayBuffers) / 1e6;
}
