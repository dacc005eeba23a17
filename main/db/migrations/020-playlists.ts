/*
 * Creates playlists and their ordered tracks, which point at inference jobs and go when either the
 * playlist or the job is deleted. A job fits into a playlist once. Positions may have gaps but not
 * duplicates, and the constraint isn't deferrable, so swapping tracks 0 and 1 must avoid even a
 * passing collision.
 */
import type { Migration } from "./migration";

export const playlists: Migration = {
  id: "020_playlists",
  description: "Ordered playlists referencing generated audio without copying files",
  sql: `
CREATE TABLE playlists (
  id UUID PRIMARY KEY,
  name TEXT NOT NULL
    CONSTRAINT playlists_name_check CHECK (char_length(btrim(name)) BETWEEN 1 AND 160),
  revision INTEGER NOT NULL DEFAULT 0,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);

CREATE TABLE playlist_tracks (
  playlist_id UUID NOT NULL REFERENCES playlists (id) ON DELETE CASCADE,
  generation_job_id UUID NOT NULL REFERENCES inference_jobs (id) ON DELETE CASCADE,
  position INTEGER NOT NULL CONSTRAINT playlist_tracks_position_check CHECK (position >= 0),
  PRIMARY KEY (playlist_id, generation_job_id),
  CONSTRAINT playlist_tracks_position_unique UNIQUE (playlist_id, position)
);
CREATE INDEX playlist_tracks_job_idx ON playlist_tracks (generation_job_id);
`,
};
