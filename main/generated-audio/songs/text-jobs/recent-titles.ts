import { desc, inArray } from "drizzle-orm";
import { type Database, getDb } from "../../../db/database";
import { songProjects } from "../../../db/schema";
import { SONG_TITLE_HISTORY_LIMIT } from "./song-titles";

/** The names that a new song should not get. A song that still waits for its own has none. */
export async function listRecentSongProjectTitles(db: Database = getDb()) {
  const rows = await db
    .select({ title: songProjects.title })
    .from(songProjects)
    .where(inArray(songProjects.titleSource, ["manual", "qwen"]))
    .orderBy(desc(songProjects.updatedAt), desc(songProjects.id))
    .limit(SONG_TITLE_HISTORY_LIMIT);
  return rows.map(({ title }) => title);
}
