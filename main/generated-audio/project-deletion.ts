import { lstatSync } from "node:fs";
import { eq } from "drizzle-orm";
import { type Database, getDb } from "../db/database";
import { unlessAbsent } from "../frame/storage-errors";
import { withGeneratedArtifactLocks } from "../inference/artifacts/generated-artifact-lock";
import { cloudSideFiles, liesInAbandonedLibrary } from "../inference/artifacts/generated-artifacts";
import { withTombstones } from "../inference/artifacts/tombstones";
import { isAudioJob } from "../inference/jobs/job-rows";
import { ensureLibraryIsReady } from "../inference/library-gate";
import { waveformPeaksPathForAudio } from "../inference/peaks/waveform-peaks";
import { withLibraryWrite } from "../library/relocation-guard";
import type { GeneratedAudioKind } from "./kind";
import { type KindTexts, variationNotFound } from "./kind-texts";
import { lockProject, touchProject } from "./project-edits";
import { validatedOutputPath } from "./stored-audio-paths";
import { hasActiveJob, inScope, type Scope, selectJobs } from "./variation-jobs";

/**
 * Deletes a project or one variation with its rows and files, whole or not at all. A project's last
 * variation takes the project with it.
 */
export function deleteOwnership(kind: GeneratedAudioKind, request: Scope) {
  return withLibraryWrite(`deleting ${kind.texts.item}s`, async () => {
    await ensureLibraryIsReady();
    // An export may hold a file's lock for minutes, and an open transaction stops every other
    // query. So the locks are awaited first, and what was found before them is checked again.
    for (let deleted = false; !deleted; ) {
      const { outputs } = await planDeletion(kind, getDb(), request);
      const locked = outputs.map(({ audioPath }) => audioPath);
      deleted = await withGeneratedArtifactLocks(locked, () => deleteLocked(kind, request, locked));
    }
  });
}

/** False, with nothing done, when the deletion has gained audio whose lock is not held. */
function deleteLocked(kind: GeneratedAudioKind, request: Scope, lockedPaths: string[]) {
  const options = {
    scope: `Removing ${kind.texts.noun} deletion tombstone`,
    notRegularError: () => notRegularError(kind.texts),
  };
  return withTombstones(options, (moveAside) =>
    getDb().transaction(async (tx) => {
      const { scope, outputs } = await planDeletion(kind, tx, request);
      if (!outputs.every(({ audioPath }) => lockedPaths.includes(audioPath))) return false;
      moveAside(outputs.map(({ files }) => files));
      const removeOrphans = await kind.planOrphanRemoval?.(tx, inScope(kind, scope));
      await deleteRows(kind, tx, scope);
      await removeOrphans?.(moveAside);
      return true;
    }),
  );
}

/** What would go, or the refusal. */
async function planDeletion(kind: GeneratedAudioKind, db: Database, request: Scope) {
  await lockProject(kind, db, request.projectId);
  const scope = await resolveScope(kind, db, request);
  if (await hasActiveJob(kind, scope, db)) {
    const { noun, code, ProjectError } = kind.texts;
    const message = `Stop active ${noun} work before deleting it.`;
    throw new ProjectError(409, message, `${code}_workflow_active`);
  }

  const audioJobs = await selectJobs(kind, scope, isAudioJob, db);
  const outputs = audioJobs.flatMap(({ id, modelId, outputPath }) => {
    if (outputPath === null) return [];
    if (liesInAbandonedLibrary({ id, modelId, outputPath, projectKind: kind.id })) return [];
    const audioPath = validatedOutputPath(kind, { id, modelId, outputPath });
    const sideFiles = cloudSideFiles(audioPath, modelId);
    return { audioPath, files: [audioPath, waveformPeaksPathForAudio(audioPath), ...sideFiles] };
  });
  if (outputs.some(({ files }) => files.some(isIrregular))) throw notRegularError(kind.texts);
  return { scope, outputs };
}

async function resolveScope(
  kind: GeneratedAudioKind,
  db: Database,
  request: Scope,
): Promise<Scope> {
  if (request.variationId === undefined) return request;
  const { variations, texts } = kind;
  const [variation] = await db
    .select({ isOfficial: variations.isOfficial })
    .from(variations)
    .where(inScope(kind, request));
  if (!variation) throw variationNotFound(texts);
  if (variation.isOfficial) {
    const message = "Promote another completed variation before deleting the official variation.";
    throw new texts.ProjectError(409, message, "official_variation");
  }
  const project = { projectId: request.projectId };
  return (await db.$count(variations, inScope(kind, project))) === 1 ? project : request;
}

/** Jobs, tag links, memberships and playlist entries follow by the schema's cascades. */
async function deleteRows(kind: GeneratedAudioKind, tx: Database, scope: Scope) {
  if (scope.variationId === undefined) {
    await tx.delete(kind.projects).where(eq(kind.projects.id, scope.projectId));
  } else {
    await tx.delete(kind.variations).where(inScope(kind, scope));
    await touchProject(kind, tx, scope.projectId);
  }
}

function isIrregular(path: string) {
  return unlessAbsent(() => lstatSync(path))?.isFile() === false;
}

function notRegularError({ noun, storedArtifacts, ProjectError }: KindTexts) {
  const message = `Stored ${storedArtifacts ?? `${noun} audio artifacts`} must be regular files.`;
  return new ProjectError(409, message, "invalid_audio_artifact");
}
