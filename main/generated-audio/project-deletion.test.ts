import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import { getPglite } from "../db/database";
import { useTestDatabase } from "../db/testing/test-database";
import { deferred } from "../frame/waiting";
import { withGeneratedArtifactLock } from "../inference/artifacts/generated-artifact-lock";
import { prepareOutputPaths } from "../inference/artifacts/generated-artifacts";
import { ON_STABILITY } from "../inference/testing/stored-jobs";
import { generatedFiles } from "../inference/testing/test-engine";
import { releaseLibraryRelocation, reserveLibraryRelocation } from "../library/relocation-guard";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { deleteOwnership } from "./project-deletion";
import { getProject, listProjects } from "./project-views";
import { SAMPLE_KIND } from "./samples/sample-projects";
import {
  changeJob,
  finishedTake,
  KINDS,
  projectOf,
  type StoredTake,
  storedLyriaTake,
  storedTake,
} from "./testing/stored-takes";
import { TONE_KIND } from "./tones/tone-projects";

useTestDatabase();
beforeEach(() => privateDataHome());

const filesOf = (take: StoredTake) => generatedFiles({ id: take.jobId });
const WHOLE = [".wav", ".wav.peaks.dat"];

it.each(KINDS)("deletes a $id's variation, then its project, with their files", async (kind) => {
  const official = await finishedTake(kind);
  const { projectId } = official;
  const second = await finishedTake(kind, projectId);
  const running = await storedTake(kind, { projectId, job: { status: "running" } });

  await expect(deleteOwnership(kind, official)).rejects.toMatchObject({
    status: 409,
    code: "official_variation",
  });
  await expect(deleteOwnership(kind, { projectId })).rejects.toMatchObject({
    code: `${kind.texts.code}_workflow_active`,
  });
  await deleteOwnership(kind, second);
  await expect(deleteOwnership(kind, second)).rejects.toMatchObject({
    status: 404,
    code: "variation_not_found",
  });
  expect((await projectOf(kind, official)).variations.map(({ ordinal }) => ordinal)).toEqual([
    1, 3,
  ]);
  expect([filesOf(official), filesOf(second)]).toEqual([WHOLE, []]);

  await changeJob(running.jobId, { status: "failed" });
  await deleteOwnership(kind, { projectId });
  expect(await getProject(kind, projectId)).toBeNull();
  expect(generatedFiles()).toEqual([]);
});

it("deletes a project with its last variation, and what Lyria sent with its audio", async () => {
  const take = await storedLyriaTake("lyria-3.5");
  await changeJob(take.jobId, { status: "failed" });
  for (const ending of [".partial", ".received", ".received.partial"]) {
    writeFileSync(take.outputPath.replace(/\.wav$/, ending), "audio");
  }
  await deleteOwnership(SAMPLE_KIND, take);
  expect(await listProjects(SAMPLE_KIND)).toEqual([]);
  expect(generatedFiles()).toEqual([]);
});

it("deletes a download from Stability that could not be published", async () => {
  const take = await storedTake(TONE_KIND);
  const { request: _, ...atStability } = ON_STABILITY;
  const paths = prepareOutputPaths("tone", atStability.modelId, take.jobId);
  await changeJob(take.jobId, {
    ...atStability,
    ...paths,
    weightsPath: null,
    status: "interrupted",
  });
  writeFileSync(paths.tempOutputPath, "audio");
  await deleteOwnership(TONE_KIND, take);
  expect(generatedFiles()).toEqual([]);
});

const storedAt = (path: (own: string) => string) => (take: StoredTake) =>
  changeJob(take.jobId, { outputPath: path(take.outputPath) });

it.each([
  {
    what: "a link in the peaks file's place",
    code: "invalid_audio_artifact",
    spoil({ outputPath }: StoredTake) {
      rmSync(`${outputPath}.peaks.dat`);
      symlinkSync(outputPath, `${outputPath}.peaks.dat`);
    },
  },
  {
    what: "a folder in the audio's place",
    code: "invalid_audio_artifact",
    spoil({ outputPath }: StoredTake) {
      rmSync(outputPath);
      mkdirSync(outputPath);
    },
  },
  {
    what: "a model folder that is a link",
    code: "unsafe_audio_path",
    spoil({ outputPath }: StoredTake) {
      const folder = dirname(outputPath);
      renameSync(folder, `${folder}-elsewhere`);
      symlinkSync(`${folder}-elsewhere`, folder);
    },
  },
  {
    what: "a path outside the library",
    code: "unsafe_audio_path",
    spoil: storedAt((own) => join("/", basename(own))),
  },
  {
    what: "another job's file",
    code: "invalid_audio_identity",
    spoil: storedAt((own) => join(dirname(own), "other.wav")),
  },
  {
    what: "another kind's folder",
    code: "invalid_audio_identity",
    spoil: storedAt((own) => own.replace("/tones/", "/samples/")),
  },
])("refuses $what before any file is moved", async ({ spoil, code }) => {
  const { projectId } = await finishedTake(TONE_KIND);
  await spoil(await finishedTake(TONE_KIND, projectId));
  const before = generatedFiles();

  await expect(deleteOwnership(TONE_KIND, { projectId })).rejects.toMatchObject({
    status: 409,
    code,
  });
  expect(generatedFiles()).toEqual(before);
  expect((await projectOf(TONE_KIND, { projectId })).variationCount).toBe(2);
});

it("deletes the rows of a library that was given up, and touches no file there", async () => {
  const take = await finishedTake(TONE_KIND);
  setSetting("activeLibraryStorageLocation", removableDrive().base);
  await deleteOwnership(TONE_KIND, { projectId: take.projectId });
  expect(await getProject(TONE_KIND, take.projectId)).toBeNull();
  expect(existsSync(take.outputPath)).toBe(true);
});

it("puts the files back when the commit fails", async () => {
  const take = await finishedTake(TONE_KIND);
  await getPglite().exec(`
    create table keeper (id uuid references tone_projects deferrable initially deferred);
    insert into keeper select id from tone_projects`);

  await expect(deleteOwnership(TONE_KIND, { projectId: take.projectId })).rejects.toThrow(/keeper/);
  expect(filesOf(take)).toEqual(WHOLE);
});

it("waits for held files without holding up the library, also for one that came meanwhile", async () => {
  const hold = ({ outputPath }: StoredTake) => {
    const release = deferred();
    const held = withGeneratedArtifactLock(outputPath, () => release.promise);
    return () => {
      release.resolve();
      return held;
    };
  };
  // More turns at the database than a deletion needs to get to its next lock, or to its end.
  const useLibrary = async () => {
    for (let turn = 0; turn < 20; turn++) expect(await listProjects(TONE_KIND)).toHaveLength(1);
  };
  const first = await finishedTake(TONE_KIND);
  const releaseFirst = hold(first);
  await expect(deleteOwnership(TONE_KIND, first)).rejects.toMatchObject({
    code: "official_variation",
  });

  const deletion = deleteOwnership(TONE_KIND, { projectId: first.projectId });
  await useLibrary();
  const second = await finishedTake(TONE_KIND, first.projectId);
  const releaseSecond = hold(second);
  await releaseFirst();
  await useLibrary();
  expect([filesOf(first), filesOf(second)]).toEqual([WHOLE, WHOLE]);

  await releaseSecond();
  await deletion;
  expect(generatedFiles()).toEqual([]);
});

it("refuses while the library moves, before it looks for the project", async () => {
  reserveLibraryRelocation();
  onTestFinished(releaseLibraryRelocation);
  await expect(
    deleteOwnership(TONE_KIND, { projectId: crypto.randomUUID() }),
  ).rejects.toMatchObject({
    status: 503,
    message: "Wait for the library move to finish before deleting tones.",
  });
});
