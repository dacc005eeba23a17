import { randomBytes } from "node:crypto";
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { realPath } from "../../../main/storage/safe-paths";

const FOLDER_COUNT = 10;

/** Runs work on a folder that holds a library of equal files in `library/`, and removes it. */
export async function withLibrary(
  { fileCount, fileBytes }: { fileCount: number; fileBytes: number },
  work: (libraryRoot: string, folder: string) => Promise<void>,
) {
  const folder = realPath(mkdtempSync(join(tmpdir(), "tolmira-bench-")));
  try {
    const content = randomBytes(fileBytes);
    for (let index = 0; index < fileCount; index++) {
      const parent = join(folder, "library", `model-${index % FOLDER_COUNT}`);
      mkdirSync(parent, { recursive: true });
      writeFileSync(join(parent, `${crypto.randomUUID()}.wav`), content);
    }
    await work(join(folder, "library"), folder);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** The least that any look at a whole tree costs. */
export function bareWalk(folder: string, onFile: (path: string) => void = () => {}) {
  for (const name of readdirSync(folder)) {
    const path = `${folder}/${name}`;
    if (lstatSync(path).isDirectory()) bareWalk(path, onFile);
    else onFile(path);
  }
}
