import { and, desc, eq, isNotNull, sql } from "drizzle-orm";
import {
  GENERATED_AUDIO_LABELS,
  type GeneratedAudioProjectKind,
} from "../../../shared/generated-audio";
import type { TolmiraProjectMembership } from "../../../shared/projects";
import { type Database, getDb } from "../../db/database";
import * as schema from "../../db/schema";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import { parseTolmiraProjectId, TolmiraProjectError } from "./project-fields";
import { lockProjectRow, serializeMutation, updateProjectRow } from "./project-rows";

// A membership goes with its Project and with its item, by the database's cascades.

const MEMBERSHIPS = {
  song: schema.tolmiraProjectSongMemberships,
  sample: schema.tolmiraProjectSampleMemberships,
  "sound-fx": schema.tolmiraProjectSoundFxMemberships,
  tone: schema.tolmiraProjectToneMemberships,
} satisfies Record<GeneratedAudioProjectKind, unknown>;

/** The newest member first. */
export async function membershipIds(projectId: string, kind: GeneratedAudioProjectKind) {
  const members = MEMBERSHIPS[kind];
  const rows = await getDb()
    .select({ itemId: members.projectId })
    .from(members)
    .where(eq(members.tolmiraProjectId, projectId))
    .orderBy(desc(members.createdAt), desc(members.projectId));
  return rows.map((row) => row.itemId);
}

/** Every Project by name, with whether the item is in it. */
export async function listTolmiraProjectMemberships(
  kind: GeneratedAudioProjectKind,
  generatedProjectId: unknown,
): Promise<TolmiraProjectMembership[]> {
  const itemId = parseTolmiraProjectId(generatedProjectId);
  assertItemFound(kind, await selectItem(getDb(), kind, itemId));
  const members = MEMBERSHIPS[kind];
  const { id, name } = schema.tolmiraProjects;
  return getDb()
    .select({ id, name, assigned: isNotNull(members.projectId).mapWith(Boolean) })
    .from(schema.tolmiraProjects)
    .leftJoin(members, and(eq(members.tolmiraProjectId, id), eq(members.projectId, itemId)))
    .orderBy(sql`lower(${name})`, name, id);
}

export async function setTolmiraProjectMembership(
  projectId: unknown,
  kind: GeneratedAudioProjectKind,
  generatedProjectId: unknown,
  assigned: boolean,
) {
  const id = parseTolmiraProjectId(projectId);
  const itemId = parseTolmiraProjectId(generatedProjectId);
  const members = MEMBERSHIPS[kind];
  const pair = { tolmiraProjectId: id, projectId: itemId };
  const isPair = and(eq(members.tolmiraProjectId, id), eq(members.projectId, itemId));
  await serializeMutation(() =>
    getDb().transaction(async (tx) => {
      await lockProjectRow(tx, id);
      assertItemFound(kind, await selectItem(tx, kind, itemId).for("key share"));
      const changed = assigned
        ? await tx.insert(members).values(pair).onConflictDoNothing().returning()
        : await tx.delete(members).where(isPair).returning();
      if (changed.length > 0) await updateProjectRow(id, {}, tx);
    }),
  );
  return { assigned };
}

function selectItem(db: Database, kind: GeneratedAudioProjectKind, itemId: string) {
  const items = JOB_OWNERS[kind].projects;
  return db.select({ id: items.id }).from(items).where(eq(items.id, itemId));
}

function assertItemFound(kind: GeneratedAudioProjectKind, rows: unknown[]) {
  if (rows.length > 0) return;
  const message = `${GENERATED_AUDIO_LABELS[kind]} not found.`;
  throw new TolmiraProjectError(404, message, "generated_project_not_found");
}
