// Inside a wing, a room imports itself and the floors below it: never a neighbour, never upward.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fromRoot } from "./build/locations.mjs";

/** The files that lie loose in a wing. */
const LOOSE = ".";

/** Each wing from the ground up. The rooms of one floor stand side by side. */
const FLOORS = {
  main: [
    ["frame"],
    ["db", "storage"],
    ["services", "models"],
    ["native", "library"],
    ["windows", "inference"],
    ["generated-audio", "upkeep", "instruments"],
    ["collections"],
    ["exports", "mcp"],
    ["routes", "ipc", "self-tests"],
    [LOOSE],
  ],
  renderer: [
    ["api", "theme"],
    ["ui"],
    ["page-kit"],
    ["playback", "settings", "secondary"],
    ["composers", "instruments"],
    ["editor", "models"],
    ["library"],
    ["collections"],
    ["app"],
    [LOOSE],
  ],
  shared: [[LOOSE], ["kinds", "peaks", "themes", "instruments", "audiogram"]],
};

const RELATIVE_IMPORT = /(?:from |import\(|import )\s*"(\.[^"]*)"/g;

const complaints = Object.entries(FLOORS).flatMap(([wing, floors]) =>
  sourcesOf(wing).flatMap((file) => complaintsAbout(file, wing, floors)),
);
for (const complaint of complaints) console.error(complaint);
process.exitCode = complaints.length > 0 ? 1 : 0;

/** Tests and what serves them may reach anywhere. */
function sourcesOf(/** @type {string} */ wing) {
  return readdirSync(fromRoot(wing), { recursive: true, encoding: "utf8" })
    .map((path) => join(wing, path))
    .filter((path) => /\.(tsx?|m?js)$/.test(path) && !/\.test\.|\/testing\//.test(path));
}

/**
 * @param {string} file
 * @param {string} wing
 * @param {string[][]} floors
 */
function complaintsAbout(file, wing, floors) {
  const floorOf = (/** @type {string} */ path) =>
    floors.findIndex((rooms) => rooms.includes(roomOf(path)));
  if (floorOf(file) < 0) return [`${file}: its room has no floor in scripts/check-floors.mjs.`];

  return [...readFileSync(fromRoot(file), "utf8").matchAll(RELATIVE_IMPORT)]
    .map(([, specifier = ""]) => join(dirname(file), specifier))
    .filter((target) => target.startsWith(`${wing}/`) && roomOf(target) !== roomOf(file))
    .filter((target) => floorOf(target) >= floorOf(file))
    .map((target) => `${file} imports ${target}, which is not on a floor below it.`);
}

function roomOf(/** @type {string} */ path) {
  const [, room = LOOSE, ...below] = path.split("/");
  return below.length > 0 ? room : LOOSE;
}
