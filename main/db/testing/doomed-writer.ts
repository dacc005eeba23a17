// A program for the durability tests: it opens the cluster in the folder given, commits numbered
// rows for as long as it lives, and prints each number once its commit has been answered.

import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { createDurableEngine, openDurableDatabase } from "../durable/open-durable-database";

export type Mishap = "none" | "killed-while-creating" | "failing-sync" | "full-disk";

const [dataDir, mishap] = process.argv.slice(2) as [string, Mishap];
const { writeSync } = fs;

const engine = await openDurableDatabase(dataDir, (folder, fileSystem) => {
  if (mishap === "killed-while-creating") {
    fileSystem.enableDurability = () => process.kill(process.pid, "SIGKILL");
  }
  return createDurableEngine(folder, fileSystem);
});
await engine.exec("CREATE TABLE numbers (n INTEGER)");

for (let n = 1; ; n++) {
  if (n === 4 && mishap === "failing-sync") breakDisk("fdatasyncSync", "EIO");
  if (n === 4 && mishap === "full-disk") breakDisk("writeSync", "ENOSPC");
  await engine.query("INSERT INTO numbers VALUES ($1)", [n]);
  writeSync(1, `${n}\n`);
}

function breakDisk(operation: keyof typeof fs, code: string) {
  const fail = () => {
    throw Object.assign(new Error(code), { code });
  };
  Object.assign(fs, { [operation]: fail });
  syncBuiltinESMExports();
}
