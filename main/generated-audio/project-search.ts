import { desc, sql } from "drizzle-orm";
import { getDb } from "../db/database";
import { isStorableText } from "../frame/storable-text";
import type { GeneratedAudioKind } from "./kind";

/** The projects whose title holds the text, in any letter case. The last changed first. */
export async function findProjectsByTitle(
  { projects }: Pick<GeneratedAudioKind, "projects">,
  text: string,
  offset: number,
  limit: number,
) {
  if (!isStorableText(text)) return [];
  const { id, title, createdAt, updatedAt } = projects;
  return getDb()
    .select({ id, title, createdAt, updatedAt })
    .from(projects)
    .where(sql`strpos(lower(${title}), lower(${text})) > 0`)
    .orderBy(desc(updatedAt), desc(id))
    .offset(offset)
    .limit(limit);
}
