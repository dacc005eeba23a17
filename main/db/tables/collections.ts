import { integer, pgTable, text, uuid } from "drizzle-orm/pg-core";
import { PROJECT_COVER_GRADIENT_IDS } from "../../../shared/projects";
import { createdAt, id, largeCount, timestamps } from "./columns";

/** What the user calls a Project: a collection of songs, samples, sound effects and tones. */
export const tolmiraProjects = pgTable("tolmira_projects", {
  id: id(),
  name: text("name").notNull(),
  description: text("description").notNull().default(""),
  coverGradient: text("cover_gradient", { enum: PROJECT_COVER_GRADIENT_IDS }).notNull(),
  coverImageFilename: text("cover_image_filename"),
  coverImageMediaType: text("cover_image_media_type"),
  coverImageByteLength: largeCount("cover_image_byte_length"),
  ...timestamps(),
  coverRevision: uuid("cover_revision").notNull().defaultRandom(),
});

export const tolmiraProjectSongMemberships = membershipTable("song");
export const tolmiraProjectSampleMemberships = membershipTable("sample");
export const tolmiraProjectSoundFxMemberships = membershipTable("sound_fx");
export const tolmiraProjectToneMemberships = membershipTable("tone");

export const playlists = pgTable("playlists", {
  id: id(),
  name: text("name").notNull(),
  revision: integer("revision").notNull().default(0),
  createdAt: createdAt(),
});

export const playlistTracks = pgTable("playlist_tracks", {
  playlistId: uuid("playlist_id").notNull(),
  generationJobId: uuid("generation_job_id").notNull(),
  /** Unique in its playlist, checked row by row: a new order is written as a whole new list. */
  position: integer("position").notNull(),
});

function membershipTable(kind: string) {
  return pgTable(`tolmira_project_${kind}_memberships`, {
    tolmiraProjectId: uuid("tolmira_project_id").notNull(),
    /** The member: a project of that kind. */
    projectId: uuid(`${kind}_project_id`).notNull(),
    createdAt: createdAt(),
  });
}
