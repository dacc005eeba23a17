/*
 * Adds two MCP switches, both off by default, a source for each inference job and a table of
 * requests keyed by request id. Existing jobs count as 'app'. A job from 'mcp' must be
 * 'stable-audio' and wait on no other job, while a request's row outlives its job with job_id set
 * to NULL.
 */
import { SHA_256_PATTERN } from "./fragments";
import type { Migration } from "./migration";

export const mcpGeneration: Migration = {
  id: "017_mcp_generation",
  description: "Local MCP preferences, generation provenance, and durable request deduplication",
  sql: `
ALTER TABLE app_preferences
  ADD COLUMN mcp_enabled BOOLEAN NOT NULL DEFAULT false,
  ADD COLUMN mcp_allow_cloud BOOLEAN NOT NULL DEFAULT false;

ALTER TABLE inference_jobs
  ADD COLUMN submission_source TEXT NOT NULL DEFAULT 'app'
    CHECK (submission_source IN ('app', 'mcp')),
  ADD CONSTRAINT inference_jobs_mcp_kind_check
    CHECK (submission_source <> 'mcp' OR (kind = 'stable-audio' AND blocked_by_job_id IS NULL));

CREATE TABLE mcp_requests (
  request_id UUID PRIMARY KEY,
  request_digest TEXT NOT NULL CHECK (request_digest ~ ${SHA_256_PATTERN}),
  job_id UUID REFERENCES inference_jobs (id) ON DELETE SET NULL,
  created_at TIMESTAMPTZ NOT NULL DEFAULT now()
);
`,
};
