/*
 * Builds large libraries quickly by making one real item of a kind and multiplying it in SQL.
 * Seeding and the song helper supply the originals with audio and peaks; the copying step then
 * inserts rows for project, take and job and copies the files to the paths in the new jobs. Each
 * kind must hold exactly one item when it is copied. The larger library also gets Projects and a
 * playlist, which take their members from the copies and go through the ordinary stores.
 */
import { copyFileSync, writeFileSync } from "node:fs";
import { getTableColumns, getTableName, type Table } from "drizzle-orm";
import { createPlaylist, setPlaylistTracks } from "../../../main/collections/playlists/playlists";
import { setTolmiraProjectMembership } from "../../../main/collections/projects/memberships";
import { insertProjectRow } from "../../../main/collections/projects/project-rows";
import { getPglite } from "../../../main/db/database";
import { inferenceJobs } from "../../../main/db/schema";
import { prepareOutputPaths } from "../../../main/inference/artifacts/generated-artifacts";
import { readWaveMetadata } from "../../../main/inference/artifacts/wave-files";
import { JOB_OWNERS } from "../../../main/inference/jobs/job-owners";
import {
  ensureWaveformPeaks,
  waveformPeaksPathForAudio,
} from "../../../main/inference/peaks/waveform-peaks";
import {
  GENERATED_AUDIO_PROJECT_KINDS,
  type GeneratedAudioProjectKind,
} from "../../../shared/generated-audio";
import { MAX_PLAYLIST_TRACKS } from "../../../shared/playlists";
import type { Application } from "../../../tests/rig/application";
import { seedLibrary, sine, waveOf, withStoresOf } from "../../../tests/rig/library-seeder";
import { addSongs } from "./song-library";

const ITEMS_PER_KIND = 1250;
const PROJECT_COUNT = 50;
/** Of each kind, in the one Project that has grown large. */
const MEMBERS_PER_KIND = 50;
const AUDIO = waveOf(0.1, (time) => sine(440, time));

/** 5,000 items with their files, 50 Projects and a full playlist. Answers the largest Project's id. */
export async function fillLibraryOfYears(app: Application) {
  // Songs are missing here because they get their one item from addSongWithAudio below.
  const prompted = ["sample", "sound-fx", "tone"] as const;
  await seedLibrary(
    app,
    prompted.map((kind) => ({ kind, title: "Take", audio: AUDIO })),
  );
  return withStoresOf(app, async () => {
    await addSongWithAudio();
    const projectIds = await addProjects();
    const trackIds: string[] = [];
    for (const kind of GENERATED_AUDIO_PROJECT_KINDS) {
      // The original is the 1,250th item and isn't among the rows answered.
      const items = await copyOnlyItem(kind, ITEMS_PER_KIND - 1);
      // Each of the four kinds gives an equal share: of 500 tracks, 125.
      trackIds.push(...items.slice(0, MAX_PLAYLIST_TRACKS / 4).map(({ jobId }) => jobId));
      for (const [index, { itemId }] of items.slice(0, MEMBERS_PER_KIND).entries()) {
        await setTolmiraProjectMembership(projectIds[0], kind, itemId, true);
        // The first Project gets 50 items of each kind and every other Project one. The members
        // per kind must not outnumber the Projects, or the index would run past their ids.
        await setTolmiraProjectMembership(projectIds[index], kind, itemId, true);
      }
    }
    const playlist = await createPlaylist({ name: "Everything" });
    await setPlaylistTracks(playlist.id, { revision: 0, trackIds });
    return projectIds[0];
  });
}

/** Fills an empty library with samples named "Take", "Take 1" and so on, newest first. */
export async function fillWithSamples(app: Application, count: number, audio: Buffer) {
  await seedLibrary(app, [{ title: "Take", audio }]);
  await withStoresOf(app, () => copyOnlyItem("sample", count - 1));
}

async function addProjects() {
  const ids = Array.from({ length: PROJECT_COUNT }, () => crypto.randomUUID());
  for (const [index, id] of ids.entries()) {
    await insertProjectRow({ id, name: `Film ${index}`, coverGradient: "dusk" });
  }
  return ids;
}

async function addSongWithAudio() {
  const db = getPglite();
  await addSongs(1);
  // Leaves the song with official takes alone, as the copying needs a single original. The jobs go
  // first because they are found through the variations.
  await db.exec(`
    delete from inference_jobs where song_variation_id in (select id from song_variations where not is_official);
    delete from song_variations where not is_official`);
  const { rows } = await db.query<{ id: string; model_id: string }>(
    "select id, model_id from inference_jobs where song_variation_id is not null",
  );
  for (const { id, model_id } of rows) {
    const { outputPath } = prepareOutputPaths("song", model_id, id);
    writeFileSync(outputPath, AUDIO);
    const metadata = readWaveMetadata(outputPath);
    await ensureWaveformPeaks(outputPath, waveformPeaksPathForAudio(outputPath), metadata);
    await db.query("update inference_jobs set output_path = $1 where id = $2", [outputPath, id]);
    // No condition is needed while the library holds just this song.
    await db.query("update song_variations set source_frame_count = $1, trim_end_frame = $1", [
      metadata.frameCount,
    ]);
  }
}

/** Copies a kind's one item with its take, job and files. The stores would need minutes for it. */
async function copyOnlyItem(kind: GeneratedAudioProjectKind, count: number) {
  // Each table is joined with all copies, so a second original would be inserted under the same
  // new ids as the first.
  const db = getPglite();
  const { projects, variations, variationField } = JOB_OWNERS[kind];
  const owner = inferenceJobs[variationField].name;
  // Projects come before takes and takes before jobs, so that each row's owner exists. For n = 3,
  // "Take" becomes "Take 3", its dates move back three days, and the job's paths carry the new job
  // id. The last condition picks this kind's job out of a table that all kinds share.
  await db.exec(`
    create temporary table copies as
    select n, gen_random_uuid() as item, gen_random_uuid() as take, gen_random_uuid() as job
    from generate_series(1, ${count}) n;
    ${copyRow(projects, {
      id: "item",
      title: "title || ' ' || n",
      ...daysEarlier("created_at", "updated_at"),
    })};
    ${copyRow(variations, { id: "take", [variations.projectId.name]: "item" })};
    ${copyRow(inferenceJobs, {
      id: "job",
      [owner]: "take",
      ...daysEarlier("created_at", "started_at", "finished_at", "updated_at"),
      output_path: "replace(output_path, id::text, job::text)",
      temp_output_path: "replace(temp_output_path, id::text, job::text)",
    })} where ${owner} is not null`);

  // The inner query finds the original's path: its take is not among the copies, and jobs of other
  // kinds drop out because their owner column here is null.
  const { rows } = await db.query<{ itemId: string; jobId: string; from: string; to: string }>(`
    select item as "itemId", job as "jobId", output_path as "to", (
      select output_path from inference_jobs where ${owner} not in (select take from copies)
    ) as "from"
    from copies join inference_jobs on id = job order by n`);
  // The next kind creates a table of the same name.
  await db.exec("drop table copies");
  for (const { from, to } of rows) {
    copyFileSync(from, to);
    copyFileSync(waveformPeaksPathForAudio(from), waveformPeaksPathForAudio(to));
  }
  return rows;
}

/** Each copy is a day older than the one before. */
function daysEarlier(...columns: string[]) {
  // For created_at this gives "created_at - n * interval '1 day'".
  return Object.fromEntries(columns.map((name) => [name, `${name} - n * interval '1 day'`]));
}

/** The SQL that inserts a table's row once for each copy, with these columns changed. */
function copyRow(table: Table, changes: Record<string, string>) {
  const names = Object.values(getTableColumns(table)).map(({ name }) => name);
  // Changes are SQL expressions, which may use the columns of copies; a column without one keeps
  // the original's value.
  const values = names.map((name) => changes[name] ?? `"${name}"`);
  const tableName = getTableName(table);
  // Ends without a condition, so that a caller can append its own.
  return `insert into ${tableName} ("${names.join('","')}") select ${values.join()} from ${tableName}, copies`;
}
