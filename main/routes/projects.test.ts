/*
 * Drives the Project routes over HTTP with a test database, cover files on disk and a test cloud.
 * A cover is both recorded with its Project and kept as a file, so the tests compare the answers
 * with the folders under `projectsRoot()`. A request names an image by a selection token, which
 * `tokenFor` supplies. In the last test the steps build on each other, as they count all requests
 * the cloud has received so far.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { STAND_IN_KEYS } from "../../platform/cloud/cloud";
import type { TolmiraProject } from "../../shared/projects";
import { projectsRoot } from "../collections/projects/project-folders";
import { JPEG, PNG, tokenFor, WEBP } from "../collections/testing/images";
import { getDb } from "../db/database";
import { useTestDatabase } from "../db/testing/test-database";
import { quiesceApiActivity, resetApiActivity } from "../frame/api-activity";
import { loggedErrors } from "../frame/testing/logged-errors";
import { listProjects } from "../generated-audio/project-views";
import { SAMPLE_KIND } from "../generated-audio/samples/sample-projects";
import { finishedTake } from "../generated-audio/testing/stored-takes";
import { TONE_KIND } from "../generated-audio/tones/tone-projects";
import { startTestCloud } from "../inference/testing/test-cloud";
import { setApiKey } from "../storage/api-keys";
import { privateDataHome } from "../storage/testing/private-data-home";
import { projectsRouter } from "./projects";
import { serveRouter, type TestApi } from "./testing/serve-router";

useTestDatabase();
let api: TestApi;
beforeEach(async () => {
  await privateDataHome();
  api = await serveRouter("/api/projects", projectsRouter);
});

const create = async (body: object): Promise<TolmiraProject> =>
  (await api.post("", body)).body.project;
const read = async (id: string) => (await api.get(`/${id}`)).body.project;
/**
 * Lists the Project's folder, which shows the format of the cover and whether an earlier file was
 * left behind.
 */
const filesOf = (id: string) => readdirSync(join(projectsRoot(), id));

/**
 * Uses plain `fetch`, since the image is compared byte for byte and not as a parsed body.
 */
async function coverOf(id: string) {
  const response = await fetch(`${api.url}/${id}/image`);
  return [response.headers.get("Content-Type"), Buffer.from(await response.arrayBuffer())];
}

it("keeps a cover through an edit, replaces and removes it, also under an id in capitals", async () => {
  // 160 of these emoji are 320 UTF-16 units and still fit the limit of 160 characters. In the
  // description CR LF becomes a single line feed, the inner tab stays and the final CR is trimmed.
  const created = await create({
    name: ` ${"🎬".repeat(160)} `,
    description: "One\r\n\ttwo\r",
    imageSelectionToken: tokenFor(JPEG),
  });
  const { id, coverRevision } = created;
  expect(created).toMatchObject({ name: "🎬".repeat(160), description: "One\n\ttwo" });
  // The id is stored in small letters. Where file names are case-sensitive, using this path's id
  // as it stands would look in another folder.
  const path = `/${id.toUpperCase()}`;
  expect(await coverOf(id.toUpperCase())).toEqual(["image/jpeg", JPEG]);

  const edit = async (body: object) =>
    (await api.put(path, { name: "Film", ...body })).body.project;
  // An edit that leaves out the description empties it, while a cover that is not mentioned stays
  // with its revision.
  expect(await edit({})).toMatchObject({ description: "", hasCoverImage: true, coverRevision });
  expect((await edit({ imageSelectionToken: tokenFor(WEBP) })).coverRevision).not.toBe(
    coverRevision,
  );
  // The new cover has another file name than the JPEG, so a forgotten old file would show up here
  // as a second entry.
  expect([filesOf(id), await coverOf(id)]).toEqual([["cover.webp"], ["image/webp", WEBP]]);
  expect(await edit({ removeCoverImage: true })).toMatchObject({ hasCoverImage: false });
  expect(filesOf(id)).toEqual([]);
  expect(await api.get(`${path}/image`)).toEqual({
    status: 404,
    body: { error: "Project image not found.", code: "image_not_found" },
  });

  expect((await api.delete(path)).body).toEqual({ deleted: true });
  expect(readdirSync(projectsRoot())).toEqual([]);
  expect((await api.delete(path)).body.code).toBe("project_not_found");
});

it("gathers items without owning them", async () => {
  const [film, album] = [await create({ name: "Film" }), await create({ name: "album" })];
  const [first, second] = [await finishedTake(SAMPLE_KIND), await finishedTake(SAMPLE_KIND)];
  // Joins no Project. It is in the library, but must not appear among the samples of Film.
  await finishedTake(SAMPLE_KIND);
  const tone = await finishedTake(TONE_KIND);
  const member = (kind: string, itemId: string) => `/${film.id}/memberships/${kind}/${itemId}`;
  // `second` is added before `first`, yet the detail lists `first` ahead of it: items do not come
  // in the order they were added.
  await api.put(member("sample", second.projectId));
  await api.put(member("tone", tone.projectId));
  await api.put(member("sample", first.projectId));

  const detail = await read(film.id);
  const library = await listProjects(SAMPLE_KIND);
  // A sample looks the same inside a Project as in the library.
  expect(detail.samples).toEqual(
    [first, second].map(({ projectId }) => library.find(({ id }) => id === projectId)),
  );
  expect((await api.get()).body.projects).toMatchObject([{ id: film.id }, { id: album.id }]);
  expect((await api.get(`/memberships/tone/${tone.projectId}`)).body.projects).toEqual([
    { id: album.id, name: "album", assigned: false },
    { id: film.id, name: "Film", assigned: true },
  ]);
  // Adding a member again succeeds and changes nothing, as the equal detail below shows.
  expect((await api.put(member("tone", tone.projectId))).body).toEqual({ assigned: true });
  expect(await read(film.id)).toEqual(detail);

  expect((await api.delete(member("sample", first.projectId))).body).toEqual({ assigned: false });
  // Deleted from its own table, without any Project route, the tone still disappears from Film.
  await getDb().delete(TONE_KIND.projects);
  expect(await read(film.id)).toMatchObject({ samples: [{ id: second.projectId }], tones: [] });
  // The id exists, but as a sample. The kind in the path decides where it is looked up.
  expect((await api.put(member("sound-fx", first.projectId))).body).toEqual({
    error: "Sound FX not found.",
    code: "generated_project_not_found",
  });

  await api.delete(`/${film.id}`);
  expect(await listProjects(SAMPLE_KIND)).toEqual(library);
  // Neither the Project nor the song exists here, and the missing Project is what gets reported.
  expect((await api.put(member("song", randomUUID()))).body.error).toBe("Project not found.");
});

it("refuses bad requests, and leaves their selection usable", async () => {
  const path = `/${(await create({ name: "Film" })).id}`;
  // All the refused requests share this token. The last PUT of the test succeeds only if none of
  // them used it up.
  const imageSelectionToken = tokenFor(PNG);
  const good = { name: "A", imageSelectionToken };
  const post = (change: object) => api.post("", { ...good, ...change });
  const put = (change: object) => api.put(path, { ...good, ...change });
  const badName = "Project name must be between 1 and 160 characters.";
  const badDescription = "Project description must be no more than 2,000 characters.";
  // The requests are sent while this list is built, and the loop below collects their answers.
  // JSON drops an `undefined` name, so that case sends none at all. `/memberships` on its own is
  // read as a Project id.
  const cases = [
    [api.post(), "Project request body must be an object."],
    [post({ colour: 1 }), "Unexpected Project request field: colour."],
    [post({ name: undefined }), "Project name must be a string."],
    ...[" ", "a\tb", "a\u200db", "a".repeat(161)].map((name) => [post({ name }), badName] as const),
    [post({ description: null }), "Project description must be a string."],
    ...["a\vb", "a\u200bb", "a".repeat(2001)].map(
      (description) => [post({ description }), badDescription] as const,
    ),
    [post({ imageSelectionToken: null }), "Project image selection is invalid."],
    [post({ generateCoverWithStability: "yes" }), "generateCoverWithStability must be a boolean."],
    [
      post({ generateCoverWithStability: true }),
      "Uploaded and Stability-generated Project covers cannot be requested together.",
    ],
    [put({ removeCoverImage: 1 }), "Project cover removal must be a boolean."],
    [
      put({ removeCoverImage: true }),
      "Project cover replacement and removal cannot be requested together.",
    ],
    [api.put(`/${randomUUID()}`, good), "Project not found."],
    [api.get("/memberships"), "Project ID must be a UUID."],
    [
      api.put(`${path}/memberships/songs/x`),
      "Project membership kind must be song, sample, sound-fx, or tone.",
    ],
    [api.delete(path, { force: true }), "Project membership request must not contain fields."],
  ] as const;
  for (const [answer, error] of cases) expect((await answer).body.error).toBe(error);

  // Still only Film: no refused POST created a Project, and the DELETE with a body removed none.
  expect((await api.get()).body.projects).toHaveLength(1);
  expect((await put({})).body.project.hasCoverImage).toBe(true);
});

it("neither serves nor replaces a cover that is not the recorded one, but deletes its Project", async () => {
  const { id } = await create({ name: "Film", imageSelectionToken: tokenFor(PNG) });
  const file = join(projectsRoot(), id, "cover.png");
  // Zeros of the same length as the image, so comparing sizes would not notice the change.
  writeFileSync(file, Buffer.alloc(PNG.length));
  expect((await api.get(`/${id}/image`)).body.error).toBe(
    "Stored Project image format is invalid.",
  );
  rmSync(file);
  // The edit fails as a whole once the file is missing, even though it asks for the cover to go:
  // the name stays "Film".
  expect((await api.put(`/${id}`, { name: "New", removeCoverImage: true })).status).toBe(404);
  expect([(await read(id)).name, filesOf(id)]).toEqual(["Film", []]);
  expect((await api.delete(`/${id}`)).status).toBe(200);
});

it("asks Stability for a cover once, and keeps the Project whatever comes of it", async () => {
  const cloud = await startTestCloud();
  const generate = async () =>
    (await api.post("", { name: "Film", description: "Rain", generateCoverWithStability: true }))
      .body;
  // The Project comes back in each failure. `reason` is used as a pattern, so "Stability.*"
  // accepts whatever explanation follows.
  const failure = (reason: string) => ({
    project: { hasCoverImage: false },
    coverGeneration: {
      status: "failed",
      message: expect.stringMatching(`${reason} The Project was created with its gradient.$`),
    },
  });
  expect(await generate()).toMatchObject(failure("The Stability API key is no longer configured."));

  // Set only now, so the attempt above ran without a key. It sent nothing, as the request counts
  // below leave no room for it.
  setApiKey("stability", STAND_IN_KEYS.stability);
  const { project, coverGeneration } = await generate();
  expect([coverGeneration, filesOf(project.id)]).toEqual([{ status: "succeeded" }, ["cover.webp"]]);
  // A form sends its line breaks as CR LF.
  expect(cloud.ledger).toMatchObject([{ fields: { prompt: "Film\r\n\r\nRain" } }]);

  // The two answers are used in turn: the 403 for the next cover, the held request for `slow`. One
  // 403 is enough to fail a cover, with no second try.
  cloud.next("image", { answer: { status: 403 } }, { hang: "before" });
  expect(await generate()).toMatchObject(failure("Stability.*"));

  const errors = loggedErrors();
  const slow = generate();
  // Once the third request has arrived, the Project exists and its cover is under way, so it can
  // be deleted in between.
  await vi.waitUntil(() => cloud.requests.length === 3, { timeout: 20_000 });
  await api.delete(`/${(await api.get()).body.projects[0].id}`);
  // The image arrives after its Project was deleted and has nowhere to go.
  cloud.release();
  expect(await slow).toMatchObject(failure("The generated cover could not be saved."));
  expect(errors).toEqual([expect.stringContaining("Generating Project cover")]);
  // Four Projects were created and one deleted, which leaves three folders; the late cover did not
  // bring the fourth back.
  expect([cloud.requests.length, readdirSync(projectsRoot()).length]).toEqual([3, 3]);

  cloud.next("image", { hang: "before" });
  const painting = generate();
  await vi.waitUntil(() => cloud.requests.length === 4, { timeout: 20_000 });
  // Registered before the API is quiesced, so the reset runs even if the last check fails.
  onTestFinished(resetApiActivity);
  // The held request is not released this time. The answer has to come because quiescing ends the
  // wait.
  await quiesceApiActivity();
  expect(await painting).toMatchObject(failure("Stability.*"));
});
