import { sql } from "drizzle-orm";
import type { TagTable } from "./schema";

/** An aggregate: the joined tags as a JSON list of `GeneratedAudioTagRef`, in their order. */
export function tagListJson(tags: TagTable) {
  return sql`json_agg(json_build_object('id', ${tags.id}, 'name', ${tags.name}) order by ${tagOrder(tags)})`;
}

/** The database sorts text otherwise than `localeCompare`, so tags are sorted nowhere else. */
export function tagOrder(tags: TagTable) {
  return sql`lower(${tags.name}), ${tags.name}, ${tags.id}`;
}
