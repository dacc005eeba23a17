import { expect, it } from "vitest";
import { mainWindowGeometry } from "./main-window-geometry";

it.each([
  [
    { x: 0, y: 25, width: 1440, height: 875 },
    { x: 120, y: 62, width: 1200, height: 800, minWidth: 960, minHeight: 600 },
  ],
  [
    { x: 10, y: 0, width: 900, height: 500 },
    { x: 10, y: 0, width: 900, height: 500, minWidth: 900, minHeight: 500 },
  ],
])("fits the window into %j", (workArea, geometry) => {
  expect(mainWindowGeometry(workArea)).toEqual(geometry);
});
