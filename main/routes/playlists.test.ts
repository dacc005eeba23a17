/*
 * Drives the playlist routes over HTTP on a test database and checks the answers a client gets.
 * Takes are stored directly in the database, while playlists are made and changed through the API.
 * A save has to name the revision it builds on, so the numbers passed to `save` follow the changes
 * made earlier in the same test.
 */
import { randomUUID } from "node:crypto";
import { eq } from "drizzle-orm";
import { beforeEach, expect, it } from "vitest";
import type { Playlist, PlaylistAudio } from "../../shared/playlists";
import { getDb } from "../db/database";
import { useTestDatabase } from "../db/testing/test-database";
import type { PromptedKind } from "../generated-audio/kind";
import { SAMPLE_KIND } from "../generated-audio/samples/sample-projects";
import {
  changeJob,
  finishedTake,
  KINDS,
  storedTake,
} from "../generated-audio/testing/stored-takes";
import { TONE_KIND } from "../generated-audio/tones/tone-projects";
import { privateDataHome } from "../storage/testing/private-data-home";
import { playlistsRouter } from "./playlists";
import { serveRouter, type TestApi } from "./testing/serve-router";

useTestDatabase();
let api: TestApi;
beforeEach(async () => {
  await privateDataHome();
  api = await serveRouter("/api/playlists", playlistsRouter);
});

const create = async (name = "Night"): Promise<Playlist> =>
  (await api.post("", { name })).body.playlist;
/**
 * `revision` is the one the caller believes to be current. A save that goes through raises it by
 * one, so the next save in a test passes 1 after 0.
 */
const save = ({ id }: Playlist, revision: number, trackIds: string[]) =>
  api.put(`/${id}/tracks`, { revision, trackIds });
const read = async ({ id }: Playlist): Promise<Playlist> => (await api.get(`/${id}`)).body.playlist;
const idsOf = ({ tracks }: Playlist) => tracks.map((track) => track.id);

/**
 * The title is written to the project row once the take exists. The returned `projectId` lets a
 * test add a second take to the same project.
 */
async function titled(title: string, kind: PromptedKind = SAMPLE_KIND) {
  const take = await finishedTake(kind);
  await getDb().update(kind.projects).set({ title }).where(eq(kind.projects.id, take.projectId));
  return take;
}

/**
 * Each hit becomes "title ordinal", so one comparison covers the match, the order and which take
 * of a project was found.
 */
async function search(query: Record<string, string>) {
  const { body } = await api.get<{ tracks: PlaylistAudio[] }>(
    `/audio?${new URLSearchParams(query)}`,
  );
  return body.tracks.map(({ title, ordinal }) => `${title} ${ordinal}`);
}

it("keeps takes of every kind in the order they were given, and deletes no audio", async () => {
  const takes = [];
  for (const kind of KINDS) takes.push(await finishedTake(kind));
  const ids = takes.map((take) => take.jobId);
  const older = await create("Older");
  // The spaces and the line break around the name are trimmed off before it is stored.
  const playlist = await create("  Night drive\n");
  expect(playlist).toMatchObject({ name: "Night drive", revision: 0, trackCount: 0, tracks: [] });

  // The untouched trim spans the whole take: frames 0 to 4410, a tenth of a second at 44,100 Hz.
  expect((await save(playlist, 0, ids)).body.playlist.tracks[0].audio).toEqual({
    generationJobId: ids[0],
    projectKind: KINDS[0]?.id,
    projectId: takes[0]?.projectId,
    variationId: takes[0]?.variationId,
    title: "Draft",
    ordinal: 1,
    isOfficial: true,
    sourceSampleRateHz: 44_100,
    sourceChannelCount: 2,
    sourceFrameCount: 4410,
    trim: { startFrame: 0, endFrame: 4410 },
  });
  // Reversed in place, so `ids` is now both the list that is sent and the one expected back. The
  // second save replaces the order and adds no tracks.
  ids.reverse();
  expect(idsOf((await save(playlist, 1, ids)).body.playlist)).toEqual(ids);
  await api.put(`/${playlist.id}`, { name: "Dawn" });
  // Renaming counts as a change too: two track saves and one rename bring the revision from 0 to
  // 3.
  expect((await api.get()).body.playlists).toEqual([
    { id: playlist.id, name: "Dawn", revision: 3, trackCount: ids.length },
    { id: older.id, name: "Older", revision: 0, trackCount: 0 },
  ]);
  expect((await save(older, 0, [])).body.playlist).toMatchObject({ revision: 1, tracks: [] });

  expect((await api.delete(`/${playlist.id}`)).body).toEqual({ deleted: true });
  // One take for each kind is still found once the playlist that held them is gone.
  expect(await search({})).toHaveLength(ids.length);
  const path = `/${playlist.id}`;
  const gone = [
    api.get(path),
    api.put(path, { name: "A" }),
    save(playlist, 3, []),
    api.delete(path),
  ];
  for (const answer of await Promise.all(gone)) {
    expect(answer).toEqual({ status: 404, body: { error: "Playlist not found." } });
  }
});

it("lets only one of two saves of the same revision through", async () => {
  const [playlist, a, b] = [await create(), await titled("A"), await titled("B")];
  // Both saves name revision 0. Whichever is applied first moves the playlist to 1, so the other
  // no longer matches. The test picks the answers by status, as either may win.
  const answers = await Promise.all([save(playlist, 0, [a.jobId]), save(playlist, 0, [b.jobId])]);
  expect(answers.find(({ status }) => status !== 200)).toEqual({
    status: 409,
    body: { error: "Playlist changed. Refresh it and try again." },
  });
  // The stored playlist equals the winner's answer in full, so the loser left no track behind.
  expect(await read(playlist)).toEqual(answers.find(({ status }) => status === 200)?.body.playlist);
});

it("keeps a track whose audio is unavailable, drops a deleted one, and adds neither", async () => {
  const [a, b, c] = [await titled("A"), await titled("B"), await titled("C")];
  const playlist = await create();
  await save(playlist, 0, [a.jobId, b.jobId, c.jobId]);
  // A failed job keeps its place with null audio, while deleting the project of `b` takes its
  // track away. Neither goes through a playlist save, so the revision stays at 1.
  await changeJob(a.jobId, { status: "failed" });
  await getDb().delete(SAMPLE_KIND.projects).where(eq(SAMPLE_KIND.projects.id, b.projectId));
  expect(await read(playlist)).toMatchObject({
    revision: 1,
    trackCount: 2,
    tracks: [{ id: a.jobId, audio: null }, { id: c.jobId }],
  });

  const refusal = { status: 400, body: { error: "Only completed audio tracks can be added." } };
  const queued = await storedTake(SAMPLE_KIND);
  // `b` no longer exists and `queued` never finished, yet both get the same refusal.
  for (const { jobId } of [b, queued]) expect(await save(playlist, 1, [jobId])).toEqual(refusal);
  // A failed take cannot enter a playlist that lacks it, but the next save may move it within the
  // one that has it. That save still passes revision 1, as refused saves do not count.
  expect(await save(await create(), 0, [a.jobId])).toEqual(refusal);
  await save(playlist, 1, [c.jobId, a.jobId]);
  expect(idsOf(await read(playlist))).toEqual([c.jobId, a.jobId]);
});

it("searches titles literally and in any case, in alphabetical order", async () => {
  await titled("Zebra");
  // `titled` stores the first take, and this adds a second to the same project, hence ordinals 1
  // and 2.
  await finishedTake(SAMPLE_KIND, (await titled("apple 100%")).projectId);
  await titled("Été_b", TONE_KIND);
  await storedTake(SAMPLE_KIND);

  // Plain code order would put "Zebra" first, since capitals come before small letters there.
  expect(await search({ type: "sample" })).toEqual(["apple 100% 1", "apple 100% 2", "Zebra 1"]);
  // `%` and `_` are wildcards in SQL LIKE. Unescaped, `%` would match every title instead of the
  // one that contains it.
  expect(await search({ search: "%" })).toEqual(["apple 100% 1", "apple 100% 2"]);
  // The capital É has to match the é inside "Été_b", so folding ASCII letters alone is not enough.
  expect(await search({ search: "TÉ_" })).toEqual(["Été_b 1"]);
  expect(await search({ search: "_b", type: "song" })).toEqual([]);
});

it("answers every take of the first hundred items", async () => {
  // With "First" there are 101 items. The first hundred by title are "First" and Take 100 to Take
  // 198, which makes 2 + 99 = 101 takes: the limit counts items, not takes.
  for (let n = 100; n < 200; n++) await titled(`Take ${n}`);
  await finishedTake(SAMPLE_KIND, (await titled("First")).projectId);
  const found = await search({});
  expect([found.length, found[1], found.at(-1)]).toEqual([101, "First 2", "Take 198 1"]);
});

it("refuses every malformed request alike", async () => {
  const { id } = await create();
  const jobId = randomUUID();
  const names = [undefined, {}, { name: " " }, { name: "😀".repeat(81) }, { name: "a\0" }];
  // One UUID in small and in capital letters counts as a duplicate, and 501 ids are too many even
  // though each is well formed.
  const lists = [
    { trackIds: [] },
    { revision: -1, trackIds: [] },
    { revision: 0, trackIds: ["x"] },
    { revision: 0, trackIds: [jobId, jobId.toUpperCase()] },
    { revision: 0, trackIds: Array.from({ length: 501 }, () => randomUUID()) },
    { revision: 0, trackIds: [], extra: 1 },
  ];
  // A repeated `search` does not arrive as a single string, and `%00` decodes to a NUL character.
  const queries = ["type=", "type=songs", "search=a&search=b", "search=%00"];
  const answers = await Promise.all([
    api.get("/nonsense"),
    ...[...names, { name: "A", extra: 1 }].map((body) => api.post("", body)),
    ...lists.map((body) => api.put(`/${id}/tracks`, body)),
    ...[...queries, `search=${"a".repeat(161)}`].map((query) => api.get(`/audio?${query}`)),
  ]);
  expect(answers).toEqual(
    answers.map(() => ({ status: 400, body: { error: "Invalid playlist request." } })),
  );
});
