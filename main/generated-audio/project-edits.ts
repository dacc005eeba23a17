import { and, eq, gte } from "drizzle-orm";
import type { VariationTrim } from "../../shared/kinds/generated-audio-views";
import { NOW } from "../db/clock";
import { type Database, getDb } from "../db/database";
import type { GeneratedAudioKind, KindTypes } from "./kind";
import { projectNotFound, variationNotFound } from "./kind-texts";
import { normalizeTitle } from "./project-title";
import { getProject } from "./project-views";
import type { Unchecked } from "./recipe-fields";
import { getVariationAudioJobId, inScope } from "./variation-jobs";

export async function renameProject<T extends KindTypes>(
  kind: GeneratedAudioKind<T>,
  projectId: string,
  title: string,
) {
  const { projects, texts } = kind;
  const renamed = await getDb()
    .update(projects)
    .set({
      title: normalizeTitle(texts, title),
      titleSource: "manual",
      ...kind.renameColumns,
      updatedAt: NOW,
    })
    .where(eq(projects.id, projectId))
    .returning({ id: projects.id });
  if (renamed.length === 0) throw projectNotFound(texts);

  const project = await getProject(kind, projectId);
  if (!project) throw new Error(`Renamed ${texts.item} disappeared`);
  return project;
}

/** A trim does not count as a change of the project: the library keeps its order. */
export async function updateVariationTrim<T extends KindTypes>(
  kind: GeneratedAudioKind<T>,
  projectId: string,
  variationId: string,
  { startFrame, endFrame }: Unchecked<VariationTrim>,
) {
  const refusal = (message: string) => new kind.texts.ProjectError(400, message, "invalid_trim");
  if (!isFrame(startFrame) || !isFrame(endFrame))
    throw refusal("Trim cues must be integer frames.");
  if (!(await storeTrim(kind, projectId, variationId, { startFrame, endFrame }))) {
    throw refusal("Trim cues are outside the source audio bounds.");
  }
  return getVariation(kind, projectId, variationId);
}

export async function promoteOfficialVariation<T extends KindTypes>(
  kind: GeneratedAudioKind<T>,
  projectId: string,
  variationId: string,
) {
  await getDb().transaction((tx) => moveOfficialMark(kind, tx, projectId, variationId));
  return getVariation(kind, projectId, variationId);
}

/** Makes the writers of one project take turns until the transaction ends. */
export async function lockProject(kind: GeneratedAudioKind, db: Database, projectId: string) {
  const { projects } = kind;
  const [project] = await db
    .select({ title: projects.title, titleSource: projects.titleSource })
    .from(projects)
    .where(eq(projects.id, projectId))
    .for("update");
  if (!project) throw projectNotFound(kind.texts);
  return project;
}

/** Moves the project to the top of its library. */
export async function touchProject(
  { projects }: GeneratedAudioKind,
  tx: Database,
  projectId: string,
) {
  await tx.update(projects).set({ updatedAt: NOW }).where(eq(projects.id, projectId));
}

function isFrame(value: unknown): value is number {
  return Number.isSafeInteger(value);
}

async function storeTrim(
  kind: GeneratedAudioKind,
  projectId: string,
  variationId: string,
  { startFrame, endFrame }: VariationTrim,
) {
  if (startFrame < 0 || startFrame >= endFrame) return false;
  const { variations } = kind;
  const trimmed = await getDb()
    .update(variations)
    .set({ trimStartFrame: startFrame, trimEndFrame: endFrame, updatedAt: NOW })
    .where(
      and(inScope(kind, { projectId, variationId }), gte(variations.sourceFrameCount, endFrame)),
    )
    .returning({ id: variations.id });
  return trimmed.length > 0;
}

async function moveOfficialMark(
  kind: GeneratedAudioKind,
  tx: Database,
  projectId: string,
  variationId: string,
) {
  if ((await getVariationAudioJobId(kind, projectId, variationId, tx)) === null) {
    const message = "Only a completed variation can be made official.";
    throw new kind.texts.ProjectError(409, message, "variation_not_completed");
  }
  const { variations } = kind;
  // Two statements in this order: the index refuses a second official row even for a moment.
  await tx
    .update(variations)
    .set({ isOfficial: false, updatedAt: NOW })
    .where(and(eq(variations.projectId, projectId), eq(variations.isOfficial, true)));
  await tx
    .update(variations)
    .set({ isOfficial: true, updatedAt: NOW })
    .where(eq(variations.id, variationId));
  await touchProject(kind, tx, projectId);
}

async function getVariation<T extends KindTypes>(
  kind: GeneratedAudioKind<T>,
  projectId: string,
  variationId: string,
) {
  const project = await getProject(kind, projectId);
  // An id is accepted in either letter case, and the database answers it in lower case.
  const variation = project?.variations.find(({ id }) => id === variationId.toLowerCase());
  if (!variation) throw variationNotFound(kind.texts);
  return variation;
}
