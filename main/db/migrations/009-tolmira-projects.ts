/*
 * Creates tolmira_projects with an index for listing by latest update, then membership tables for
 * songs, samples and sound effects.
 */
import { membershipTable, TIMESTAMPS } from "./fragments";
import type { Migration } from "./migration";

/**
 * The three cover columns are set together or not at all: one or two non-null values reach ELSE
 * and fail. Filename and media type must match as a pair, so 'cover.png' with 'image/jpeg' is
 * rejected, and size stops at 10 MiB.
 */
export const tolmiraProjects: Migration = {
  id: "009_tolmira_projects",
  description: "Add durable Tolmira Projects and generated-audio memberships",
  sql: `
CREATE TABLE tolmira_projects (
  id UUID PRIMARY KEY,
  name TEXT NOT NULL CHECK (char_length(name) BETWEEN 1 AND 160),
  description TEXT NOT NULL DEFAULT '' CHECK (char_length(description) <= 2000),
  cover_gradient TEXT NOT NULL
    CHECK (cover_gradient IN ('sunset', 'orchid', 'lagoon', 'grove', 'ember', 'dusk')),
  cover_image_filename TEXT,
  cover_image_media_type TEXT,
  cover_image_byte_length BIGINT,
  ${TIMESTAMPS},
  CONSTRAINT tolmira_projects_cover_image_check CHECK (
    CASE num_nonnulls(cover_image_filename, cover_image_media_type, cover_image_byte_length)
      WHEN 0 THEN true
      WHEN 3 THEN cover_image_byte_length BETWEEN 1 AND 10485760
        AND (cover_image_filename, cover_image_media_type) IN (
          ('cover.jpg', 'image/jpeg'), ('cover.png', 'image/png'), ('cover.webp', 'image/webp')
        )
      ELSE false
    END
  )
);
CREATE INDEX tolmira_projects_updated_idx ON tolmira_projects (updated_at DESC);

${membershipTable("song")}
${membershipTable("sample")}
${membershipTable("sound_fx", "sfx")}
`,
};
