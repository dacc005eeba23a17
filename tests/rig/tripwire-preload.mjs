// Loaded into the host before its own code. See `tripwire.ts`.
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { setTimeout as delay } from "node:timers/promises";

const folder = process.env.TRIPWIRE_FOLDER;
const { promises, renameSync } = fs;
const { rename, unlink } = promises;

/**
 * The action of the wire that is set, if this is its moment.
 * @param {"renamed to" | "about to unlink"} moment
 * @param {fs.PathLike} path
 */
function trip(moment, path) {
  if (!fs.existsSync(`${folder}/set`)) return null;
  const wire = JSON.parse(fs.readFileSync(`${folder}/set`, "utf8"));
  if (wire.moment !== moment || !new RegExp(wire.path).test(String(path))) return null;
  renameSync(`${folder}/set`, `${folder}/tripped`);
  if (wire.action === "kill") process.kill(process.pid, "SIGKILL");
  return wire.action;
}

/** @param {Parameters<typeof trip>} event */
async function tripOrWait(...event) {
  if (trip(...event) !== "wait") return;
  while (fs.existsSync(`${folder}/tripped`)) await delay(10);
}

fs.renameSync = (from, to) => {
  renameSync(from, to);
  trip("renamed to", to);
};
promises.rename = async (from, to) => {
  await rename(from, to);
  await tripOrWait("renamed to", to);
};
promises.unlink = async (path) => {
  await tripOrWait("about to unlink", path);
  await unlink(path);
};
syncBuiltinESMExports();
