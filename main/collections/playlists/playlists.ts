import { randomUUID } from "node:crypto";
import { count, desc, eq, sql } from "drizzle-orm";
import type { Playlist, PlaylistSummary } from "../../../shared/playlists";
import { type Database, getDb } from "../../db/database";
import { playlists, playlistTracks } from "../../db/schema";
import { audioByJobId } from "./playlist-audio";
import {
  PlaylistError,
  parsePlaylistId,
  parsePlaylistName,
  parseTrackList,
} from "./playlist-requests";

// A playlist only points at audio. A track leaves with its job, without a new revision.

const HEAD = { id: playlists.id, name: playlists.name, revision: playlists.revision };
const NEXT_REVISION = sql`${playlists.revision} + 1`;

export async function listPlaylists(): Promise<PlaylistSummary[]> {
  return getDb()
    .select({ ...HEAD, trackCount: count(playlistTracks.position) })
    .from(playlists)
    .leftJoin(playlistTracks, eq(playlistTracks.playlistId, playlists.id))
    .groupBy(playlists.id)
    .orderBy(desc(playlists.createdAt), playlists.id);
}

export async function getPlaylist(playlistId: unknown): Promise<Playlist> {
  const id = parsePlaylistId(playlistId);
  return getDb().transaction(async (tx) => {
    const head = found(await tx.select(HEAD).from(playlists).where(eq(playlists.id, id)));
    const trackIds = await storedTrackIds(tx, id);
    const audio = await audioByJobId(tx, trackIds);
    const tracks = trackIds.map((trackId) => ({ id: trackId, audio: audio.get(trackId) ?? null }));
    return { ...head, trackCount: tracks.length, tracks };
  });
}

export async function createPlaylist(body: unknown) {
  const row = { id: randomUUID(), name: parsePlaylistName(body) };
  await getDb().insert(playlists).values(row);
  return getPlaylist(row.id);
}

export async function renamePlaylist(playlistId: unknown, body: unknown) {
  const id = parsePlaylistId(playlistId);
  const change = { name: parsePlaylistName(body), revision: NEXT_REVISION };
  found(await getDb().update(playlists).set(change).where(eq(playlists.id, id)).returning(HEAD));
}

/** Replaces the whole list. A track whose audio is gone may stay, but can't be added. */
export async function setPlaylistTracks(playlistId: unknown, body: unknown) {
  const id = parsePlaylistId(playlistId);
  const { revision, trackIds } = parseTrackList(body);
  await getDb().transaction(async (tx) => {
    const stored = found(
      await tx.select(HEAD).from(playlists).where(eq(playlists.id, id)).for("update"),
    );
    if (stored.revision !== revision) {
      throw new PlaylistError(409, "Playlist changed. Refresh it and try again.");
    }

    const present = new Set(await storedTrackIds(tx, id));
    const added = trackIds.filter((trackId) => !present.has(trackId));
    if ((await audioByJobId(tx, added)).size !== added.length) {
      throw new PlaylistError(400, "Only completed audio tracks can be added.");
    }

    await tx.delete(playlistTracks).where(eq(playlistTracks.playlistId, id));
    await tx.insert(playlistTracks).select(sql`
      select ${id}::uuid, job_id, place - 1
      from unnest(${sql.param(trackIds)}::uuid[]) with ordinality as listed (job_id, place)`);
    await tx.update(playlists).set({ revision: NEXT_REVISION }).where(eq(playlists.id, id));
  });
}

export async function deletePlaylist(playlistId: unknown) {
  const id = parsePlaylistId(playlistId);
  found(await getDb().delete(playlists).where(eq(playlists.id, id)).returning(HEAD));
}

async function storedTrackIds(db: Database, playlistId: string) {
  const rows = await db
    .select({ id: playlistTracks.generationJobId })
    .from(playlistTracks)
    .where(eq(playlistTracks.playlistId, playlistId))
    .orderBy(playlistTracks.position);
  return rows.map((row) => row.id);
}

function found<Row>([row]: Row[]) {
  if (!row) throw new PlaylistError(404, "Playlist not found.");
  return row;
}
