/*
 * Checks the arithmetic of the stage: how the blend is weighed, how bodies move and collide, when
 * a release is a throw, and which path draws a weight. Each table of cases feeds a single
 * assertion. The bodies all lie on one horizontal line, so that only `x` and `vx` change.
 */
import { expect, it } from "vitest";
import { colliderBlendWeights } from "../mix/mix-surface";
import {
  type ColliderBody,
  colliderWeightArcPath,
  estimateThrowVelocity,
  stepColliderPhysics,
} from "./collider-physics";

const body = (x: number, vx = 0): ColliderBody => ({ key: "", x, y: 100, vx, vy: 0, radius: 22 });

// On a stage of 1000 by 640, an offset of 0.1 is 100 pixels across but 64 down. The expected
// weights fit inverse squares: 4096 / (10000 + 4096) = 0.2906. In the second case the node half a
// pixel away wins over the exact one, because it comes first.
it.each([
  {
    what: "weighs by pixels",
    places: [
      [0.6, 0.5],
      [0.5, 0.6],
    ],
    weights: [0.2906, 0.7094],
  },
  {
    what: "gives all to the first node under the listener",
    places: [
      [0.9, 0.9],
      [0.5005, 0.5],
      [0.5, 0.5],
    ],
    weights: [0, 1, 0],
  },
])("$what", ({ places, weights }) => {
  const nodes = places.map(([x = 0, y = 0], index) => ({ id: `node ${index}`, x, y }));
  const blend = colliderBlendWeights({ x: 0.5, y: 0.5 }, nodes, { width: 1000, height: 640 });
  expect(Object.values(blend)).toEqual(weights.map((weight) => expect.closeTo(weight, 4)));
});

it.each([
  { what: "caps speed and step", before: [body(100, 5000)], after: [body(175, 3000)] },
  {
    what: "mirrors at the walls",
    before: [body(30, -400), body(975, 400)],
    after: [body(24, 400), body(971, -400)],
  },
  {
    what: "passes momentum on",
    before: [body(100, 400), body(150)],
    after: [body(108), body(152, 400)],
  },
  {
    what: "parts bodies at one point",
    before: [body(100), body(100)],
    after: [body(78.5), body(121.5)],
  },
])("a step $what", ({ before, after }) => {
  // Two seconds are cut to 0.05 and halved by the physics speed, so a step lasts 0.025 s: 400
  // pixels per second make 10 pixels, and the capped 3000 make 75.
  expect(stepColliderPhysics(before, 2, 1000, 640, 0.5, true)).toEqual(after);
});

// The fourth case measures from the sample at 60 ms, exactly 20 ms before the last: 20 pixels in
// 0.02 s are 1000. The second reaches only 200 and is no throw.
it.each([
  { samples: [[0, 0]], vx: undefined },
  {
    samples: [
      [0, 0],
      [10, 2],
    ],
    vx: undefined,
  },
  {
    samples: [
      [0, 0],
      [10, 3],
    ],
    vx: 300,
  },
  {
    samples: [
      [0, 500],
      [60, 0],
      [75, 9],
      [80, 20],
    ],
    vx: 1000,
  },
  {
    samples: [
      [0, 0],
      [20, 600],
    ],
    vx: 3000,
  },
])("throws at $vx after $samples", ({ samples, vx }) => {
  const trail = samples.map(([time = 0, x = 0]) => ({ time, x, y: 0 }));
  expect(estimateThrowVelocity(trail)?.vx).toBe(vx);
});

it.each([
  [0, ""],
  [0.75, "M 50 40 L 50 22 A 18 18 0 1 1 32 40 Z"],
  [0.99995, "M 32 40 A 18 18 0 1 0 68 40 A 18 18 0 1 0 32 40"],
])("draws the weight %d", (weight, path) => {
  expect(colliderWeightArcPath(50, 40, 18, weight)).toBe(path);
});
