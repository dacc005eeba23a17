/*
 * Connects jobs with the projects that own them, going through the variation because a job stores
 * no project id. One part completes job records after they are read; the other locks a project and
 * checks that none of its jobs is active before a change. Both get their tables and columns from
 * JOB_OWNERS.
 */
import { sql } from "drizzle-orm";
import {
  GENERATED_AUDIO_PROJECT_KINDS,
  type GeneratedAudioProjectKind,
  type GeneratedAudioTagRef,
} from "../../../shared/generated-audio";
import type { Database } from "../../db/database";
import { inferenceJobs } from "../../db/schema";
import { tagListJson } from "../../db/tag-lists";
import { ProjectWorkflowActiveError } from "../inference-errors";
import type { InferenceJob } from "./inference-job";
import { JOB_OWNERS, type JobOwner } from "./job-owners";
import { isActiveJob } from "./job-rows";

/** Fills in project id, title and tags. One statement per kind, however many jobs there are. */
export async function attachProjects(db: Database, jobs: InferenceJob[]) {
  // Changes the given records in place and returns the same array. Jobs without an owner, or whose
  // project isn't found, keep the nulls and the empty tag list from mapRow.
  for (const kind of GENERATED_AUDIO_PROJECT_KINDS) {
    const owned = jobs.filter((job) => job.projectKind === kind);
    if (owned.length === 0) continue;
    const projects = await projectsByVariation(db, kind, new Set(owned.map((j) => j.variationId)));
    for (const job of owned) {
      const project = projects.get(job.variationId);
      if (!project) continue;
      job.projectId = project.id;
      job.projectTitle = project.title;
      // Qwen jobs keep their empty list even if the project has tags. Kinds without tag tables
      // select null, which becomes an empty list here.
      if (job.kind !== "qwen") job.tags = project.tags ?? [];
    }
  }
  return jobs;
}

/** Locks the owner's project until the transaction ends. Answers its id, or null when it is gone. */
export async function lockProject(tx: Database, { kind, variationId }: JobOwner) {
  // Must run inside the caller's transaction: outside one, the row lock would end with the
  // statement.
  const { variations, projects } = JOB_OWNERS[kind];
  const { rows } = await tx.execute<{ id: string }>(sql`
    select ${projects.id} from ${projects}
    where ${projects.id} =
      (select ${variations.projectId} from ${variations} where ${variations.id} = ${variationId})
    for update`);
  return rows[0]?.id ?? null;
}

/**
 * Looks at all variations of the project, not just the owner's. Call it with the id from
 * lockProject while that lock is held, or the answer may be outdated before it is used.
 */
export async function assertProjectIsIdle(tx: Database, { kind }: JobOwner, projectId: string) {
  const { variations, variationField } = JOB_OWNERS[kind];
  const { rows } = await tx.execute(sql`
    select 1 from ${inferenceJobs}
    join ${variations} on ${variations.id} = ${inferenceJobs[variationField]}
    where ${variations.projectId} = ${projectId} and ${isActiveJob}
    limit 1`);
  if (rows.length > 0) throw new ProjectWorkflowActiveError();
}

type ProjectRow = {
  id: string;
  title: string;
  variationIds: string[];
  tags: GeneratedAudioTagRef[] | null;
};

async function projectsByVariation(
  db: Database,
  kind: GeneratedAudioProjectKind,
  variationIds: Set<string | null>,
) {
  const { variations, projects } = JOB_OWNERS[kind];
  const { rows } = await db.execute<ProjectRow>(sql`
    select ${projects.id}, ${projects.title}, ${projectTags(kind)} as tags,
      json_agg(${variations.id}) as "variationIds"
    from ${variations} join ${projects} on ${projects.id} = ${variations.projectId}
    where ${variations.id} = any(${sql.param([...variationIds])}::uuid[])
    group by ${projects.id}`);
  // A project comes back as one row with its variation ids gathered. With variations a and b it
  // yields two entries that share one row object, so lookups go by variation.
  return new Map<string | null, ProjectRow>(
    rows.flatMap((project) => project.variationIds.map((id) => [id, project] as const)),
  );
}

function projectTags(kind: GeneratedAudioProjectKind) {
  const { projects, tagTables } = JOB_OWNERS[kind];
  if (!tagTables) return sql`null`;
  const { tags, assignments } = tagTables;
  return sql`(
    select ${tagListJson(tags)}
    from ${assignments} join ${tags} on ${tags.id} = ${assignments.tagId}
    where ${assignments.projectId} = ${projects.id})`;
}
