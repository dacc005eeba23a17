import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { loggedErrors } from "../../frame/testing/logged-errors";
import { storedJob } from "../testing/stored-jobs";
import { generatedFiles, useTestEngine } from "../testing/test-engine";
import { withTombstones } from "./tombstones";

const engine = useTestEngine({ started: false });

const options = { scope: "Removing", notRegularError: () => new Error("Not a file") };

/** A completed job with these files beside one another. Each holds its own ending. */
async function jobWith(...endings: string[]) {
  const job = await storedJob({ status: "completed" });
  const path = (ending: string) => job.outputPath.replace(/\.wav$/, ending);
  for (const ending of endings) writeFileSync(path(ending), ending);
  return { id: job.id, path, paths: endings.map(path) };
}

describe("a deletion", () => {
  it("keeps the files as tombstones until the rows are gone", async () => {
    const job = await jobWith(".wav", ".wav.peaks.dat");
    await withTombstones(options, async (moveAside) => {
      moveAside([[...job.paths, job.path(".partial")]]);
      expect(generatedFiles(job).map((name) => name.slice(0, -36))).toEqual([
        ".wav.deleting-",
        ".wav.peaks.dat.deleting-",
      ]);
    });
    expect(generatedFiles()).toEqual([]);
  });

  it("moves nothing when one of its files is a link", async () => {
    const job = await jobWith(".wav");
    symlinkSync(job.path(".wav"), job.path(".wav.peaks.dat"));
    await withTombstones(options, async (moveAside) => {
      expect(() => moveAside([job.paths, [job.path(".wav.peaks.dat")]])).toThrow("Not a file");
    });
    expect(generatedFiles(job)).toEqual([".wav", ".wav.peaks.dat"]);
  });

  it("that fails puts back every file it can, and raises its own error", async () => {
    const errors = loggedErrors();
    const job = await jobWith(".wav", ".wav.peaks.dat", ".partial");
    const deletion = withTombstones(options, async (moveAside) => {
      moveAside([job.paths]);
      mkdirSync(job.path(".partial"));
      throw new Error("Commit failed");
    });
    await expect(deletion).rejects.toThrow("Commit failed");
    expect(generatedFiles(job)).toEqual([
      expect.stringContaining(".partial.deleting-"),
      ".wav",
      ".wav.peaks.dat",
    ]);
    expect(errors).toHaveLength(1);
  });
});

describe("the start after a crash", () => {
  it("restores what a job still owns, and removes every other leftover", async () => {
    const owned = [".received.partial", ".wav", ".wav.peaks.dat"];
    const halfDeleted = await jobWith(...owned.map((ending) => `${ending}.deleting-1`));
    const presentAgain = await jobWith(".wav", ".wav.deleting-2", ".wav.peaks.dat.partial-3");
    const foreign = await jobWith(".notes.txt", "-gone.wav.deleting-4", "-gone.partial.deleting-4");

    await engine.start();
    expect(generatedFiles(halfDeleted)).toEqual(owned);
    expect(generatedFiles(presentAgain)).toEqual([".wav"]);
    expect(readFileSync(presentAgain.path(".wav"), "utf8")).toBe(".wav");
    expect(generatedFiles(foreign)).toEqual([".notes.txt"]);
  });

  it("is refused by a link, which it names, before any file is changed", async () => {
    const job = await jobWith(".wav.deleting-1");
    symlinkSync("/", job.path(".z"));
    await expect(engine.start()).rejects.toThrow(job.path(".z"));
    expect(generatedFiles(job)).toEqual([".wav.deleting-1", ".z"]);
  });
});
