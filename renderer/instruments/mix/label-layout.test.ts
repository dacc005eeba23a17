import { expect, it } from "vitest";
import { layOutLabels } from "./label-layout";

const SIZE = { width: 500, height: 300 };
const LOOK = { nodeRadius: 28, offset: 43, height: 20, widest: 192, headroom: 0 };

it.each([
  { what: "stands under a lone node", places: "250 100", laidOut: [{ offset: 43, width: 192 }] },
  { what: "stands over a node at the bottom", places: "250 272", laidOut: [{ offset: -43 }] },
  {
    what: "ends halfway to the label beside it",
    places: "28 100, 228 110",
    laidOut: [
      { right: 100, width: 112 },
      { left: 100, width: 192 },
    ],
  },
  {
    what: "goes to its own side of two nodes in one place",
    places: "250 100, 250 100",
    laidOut: [{ right: 0 }, { left: 0 }],
  },
  {
    what: "stands over a node that another one corners",
    places: "460 100, 450 165, 380 165",
    laidOut: [{ offset: -43, width: 192 }, { offset: 43 }, { offset: 43 }],
  },
])("a label $what", ({ places, laidOut }) => {
  const nodes = places.split(", ").map((place) => {
    const [x = 0, y = 0] = place.split(" ").map(Number);
    return { x, y };
  });
  expect(layOutLabels(nodes, SIZE, LOOK)).toMatchObject(laidOut);
});
