import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { useTestDatabase } from "../db/testing/test-database";
import { privateDataHome } from "../storage/testing/private-data-home";
import { followRestoredLibrary } from "./stored-job-paths";
import { insertJobRow } from "./testing/job-rows";

useTestDatabase();

it("follows audio that was restored under another user name, and leaves that of a drive", async () => {
  const { home, libraryRoot } = await privateDataHome();
  mkdirSync(libraryRoot, { recursive: true });
  for (const name of ["a.wav", "b.wav"]) writeFileSync(join(libraryRoot, name), "");
  const former = join(dirname(home), "former", "Tolmira", "Library");
  const emptyMountPoint = temporaryFolder();
  const onDrive = join(emptyMountPoint, "Tolmira", "Library", "b.wav");
  const rows = [
    await insertJobRow({ outputPath: onDrive }),
    await insertJobRow({ outputPath: join(former, "lost.wav") }),
    await insertJobRow({ outputPath: join(former, "a.wav") }),
  ];
  await followRestoredLibrary();
  const paths = (await Promise.all(rows.map((read) => read()))).map((row) => row?.outputPath);
  expect(paths).toEqual([onDrive, join(libraryRoot, "lost.wav"), join(libraryRoot, "a.wav")]);
});
