import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { openDurableDatabase } from "../../db/durable/open-durable-database";
import type { Engine } from "../../db/engine";
import { runMigrations } from "../../db/migrations";
import { unlessAbsent } from "../../frame/storage-errors";
import {
  assertExpectedPaths,
  assertNoPendingStorageRelocation,
  customResetTargets,
  type DevelopmentPaths,
  type SampleSoundFxResetTargets,
  sampleSoundFxResetPaths,
} from "./reset-paths";

const SCOPED_RESET_TABLES = [
  "sample_tag_assignments",
  "sound_fx_tag_assignments",
  "sample_variations",
  "sound_fx_variations",
  "sample_projects",
  "sound_fx_projects",
  "sample_presets",
  "sound_fx_presets",
  "sample_tags",
  "sound_fx_tags",
];

interface ResetOptions {
  /** Those that the developer has agreed to. */
  shownTargets?: SampleSoundFxResetTargets;
  /** The name of the file in the data folder by which the caller keeps the application out. It stays. */
  lockFile?: string;
}

/**
 * Wipes a developer's data while the application is closed: "full" all of it, "sample-sfx" those two
 * kinds, any other scope the database.
 */
export async function resetDevelopmentState(
  scope: string,
  paths: DevelopmentPaths,
  { shownTargets, lockFile }: ResetOptions = {},
) {
  assertExpectedPaths(paths);
  if (scope === "sample-sfx")
    return resetSampleSoundFx(paths, shownTargets ?? sampleSoundFxResetPaths(paths));
  for (const folder of scope === "full" ? fullResetFolders(paths) : [paths.database]) {
    if (folder === paths.userData) emptyFolder(folder, lockFile);
    else remove(folder);
  }
  await withDatabase(paths, runMigrations);
}

/** In the order in which they go. */
export function fullResetFolders(paths: DevelopmentPaths) {
  assertNoPendingStorageRelocation(paths);
  const targets = customResetTargets(paths);
  if (!isDeepStrictEqual(targets, customResetTargets(paths)))
    throw new Error("A configured storage location changed during reset.");
  return [...targets.map(({ root }) => root), paths.userData, paths.tolmira];
}

async function resetSampleSoundFx(paths: DevelopmentPaths, targets: SampleSoundFxResetTargets) {
  function assertUnchanged() {
    if (isDeepStrictEqual(targets, sampleSoundFxResetPaths(paths))) return;
    throw new Error("The active library location changed during reset.");
  }

  assertUnchanged();
  await withDatabase(paths, deleteSampleSoundFxRows);
  for (const folder of [targets.samples, targets.soundFx]) {
    assertUnchanged();
    remove(folder);
  }
}

/** The database may be of any age: what it doesn't have yet is skipped. */
function deleteSampleSoundFxRows(database: Engine) {
  return database.transaction(async (tx) => {
    const { rows } = await tx.query<{ table_name: string; column_name: string }>(
      "SELECT table_name, column_name FROM information_schema.columns WHERE table_schema = 'public'",
    );
    for (const column of ["sample_variation_id", "sound_fx_variation_id"]) {
      if (rows.some((row) => row.table_name === "inference_jobs" && row.column_name === column)) {
        await tx.exec(`DELETE FROM inference_jobs WHERE ${column} IS NOT NULL`);
      }
    }
    for (const table of SCOPED_RESET_TABLES) {
      if (rows.some((row) => row.table_name === table)) await tx.exec(`DELETE FROM ${table}`);
    }
  });
}

async function withDatabase(paths: DevelopmentPaths, work: (database: Engine) => Promise<unknown>) {
  mkdirSync(paths.userData, { recursive: true, mode: 0o700 });
  const database = await openDurableDatabase(paths.database);
  await work(database).finally(() => database.close());
}

function emptyFolder(folder: string, keptName: string | undefined) {
  for (const name of unlessAbsent(() => readdirSync(folder)) ?? []) {
    if (name !== keptName) remove(join(folder, name));
  }
}

function remove(folder: string) {
  rmSync(folder, { recursive: true, force: true });
}
