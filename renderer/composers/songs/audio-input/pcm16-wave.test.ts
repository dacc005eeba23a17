/*
 * Checks clipping, rounding and the silent ending on two channels that are each one frame too
 * short.
 */
import { expect, it } from "vitest";
import { encodePcm16Wav } from "./pcm16-wave";

it("interleaves, clips, and fills up to the length asked for, also across its slices", async () => {
  // Four slices of 2 ** 18 frames and three frames more, so that the loud samples below straddle
  // the last boundary.
  const frameCount = 2 ** 20 + 3;
  const [left, right] = [new Float32Array(frameCount - 1), new Float32Array(frameCount - 1)];
  left.set([-1, 2, 0.5], frameCount - 4);
  right.set([1, -2, -0.5], frameCount - 4);
  const wave = await encodePcm16Wav([left, right], 44_100, frameCount);

  expect(wave.size).toBe(44 + frameCount * 4);
  expect([...new Int16Array(await wave.slice(-16).arrayBuffer())]).toEqual([
    -32_768, 32_767, 32_767, -32_768, 16_384, -16_384, 0, 0,
  ]);
});
