import { desc, eq, sql } from "drizzle-orm";
import { isOneOf } from "../../../shared/guards";
import { oneAfterAnother } from "../../../shared/one-after-another";
import { PROJECT_COVER_GRADIENT_IDS, type TolmiraProject } from "../../../shared/projects";
import { type Database, getDb } from "../../db/database";
import { tolmiraProjects } from "../../db/schema";
import { parseTolmiraProjectId, TolmiraProjectError } from "./project-fields";

export type ProjectRow = typeof tolmiraProjects.$inferSelect;

/** Every change runs here, one after another, so that their folder and row steps never mix. */
export const serializeMutation = oneAfterAnother();

export async function projectRows() {
  const { updatedAt, id } = tolmiraProjects;
  return getDb().select().from(tolmiraProjects).orderBy(desc(updatedAt), desc(id));
}

export async function projectRow(id: string) {
  return found(await getDb().select().from(tolmiraProjects).where(eq(tolmiraProjects.id, id)));
}

export async function lockProjectRow(tx: Database, id: string) {
  found(await tx.select().from(tolmiraProjects).where(eq(tolmiraProjects.id, id)).for("update"));
}

export async function insertProjectRow(values: typeof tolmiraProjects.$inferInsert) {
  const [row] = await getDb().insert(tolmiraProjects).values(values).returning();
  if (!row) throw new Error("Project insert did not return a row.");
  return row;
}

/** Counts as a change of the Project, whatever `values` holds. */
export async function updateProjectRow(id: string, values: Partial<ProjectRow>, db = getDb()) {
  const change = { ...values, updatedAt: sql`now()` };
  return found(
    await db.update(tolmiraProjects).set(change).where(eq(tolmiraProjects.id, id)).returning(),
  );
}

export async function deleteProjectRow(id: string) {
  found(await getDb().delete(tolmiraProjects).where(eq(tolmiraProjects.id, id)).returning());
}

export function mapProject(row: ProjectRow): TolmiraProject {
  if (!isOneOf(row.coverGradient, PROJECT_COVER_GRADIENT_IDS)) {
    throw new Error(`Stored Project ${row.id} has an invalid cover gradient.`);
  }
  return {
    id: row.id,
    name: row.name,
    description: row.description,
    coverGradient: row.coverGradient,
    hasCoverImage: row.coverImageFilename !== null,
    coverRevision: parseTolmiraProjectId(row.coverRevision),
    createdAt: row.createdAt.toISOString(),
    updatedAt: row.updatedAt.toISOString(),
  };
}

function found([row]: ProjectRow[]) {
  if (!row) throw new TolmiraProjectError(404, "Project not found.", "project_not_found");
  return row;
}
