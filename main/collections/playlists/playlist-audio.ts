import { and, eq, gt, gte, isNotNull, lte, type SQL, sql } from "drizzle-orm";
import {
  GENERATED_AUDIO_PROJECT_KINDS,
  type GeneratedAudioProjectKind,
} from "../../../shared/generated-audio";
import { MAX_PLAYLIST_SEARCH_ITEMS, type PlaylistAudio } from "../../../shared/playlists";
import { type Database, getDb } from "../../db/database";
import { inferenceJobs as jobs } from "../../db/schema";
import { isCompletedAudioJob } from "../../generated-audio/variation-jobs";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import { parseAudioSearch } from "./playlist-requests";

// Which audio may be a track.

/** Every finished take of the first items, by title, whose title holds the text. */
export async function listPlaylistAudio(search?: unknown, type?: unknown) {
  const { text, kind } = parseAudioSearch(search, type);
  const matching = completedAudio(
    kind ? [kind] : GENERATED_AUDIO_PROJECT_KINDS,
    // Not LIKE, for which "%" and "_" would be more than letters.
    ({ projects }) => sql`strpos(lower(${projects.title}), lower(${text})) > 0`,
  );
  return readAudio(
    getDb(),
    sql`(
      select *, dense_rank() over (order by lower(title), title, kind, item_id) as place
      from ${matching}
    ) as ranked
    where place <= ${MAX_PLAYLIST_SEARCH_ITEMS}
    order by place, ordinal, job_id`,
  );
}

/** Of those among the jobs that are completed audio now. */
export async function audioByJobId(db: Database, jobIds: string[]) {
  const isAsked = sql`${jobs.id} = any(${sql.param(jobIds)}::uuid[])`;
  const found = await readAudio(
    db,
    completedAudio(GENERATED_AUDIO_PROJECT_KINDS, () => isAsked),
  );
  return new Map(found.map((audio) => [audio.generationJobId, audio]));
}

type Owner = (typeof JOB_OWNERS)[GeneratedAudioProjectKind];

function completedAudio(
  kinds: readonly GeneratedAudioProjectKind[],
  filter: (owner: Owner) => SQL,
) {
  const selections = kinds.map((kind) => {
    const { projects, variations, variationField } = JOB_OWNERS[kind];
    return sql`
      select ${jobs.id} as job_id, ${kind}::text as kind, ${projects.id} as item_id,
        ${variations.id} as variation_id, ${projects.title}, ${variations.ordinal},
        ${variations.isOfficial}, ${variations.sourceSampleRateHz},
        ${variations.sourceChannelCount}, ${variations.sourceFrameCount},
        ${variations.trimStartFrame}, ${variations.trimEndFrame}
      from ${jobs}
      join ${variations} on ${eq(variations.id, jobs[variationField])}
      join ${projects} on ${eq(projects.id, variations.projectId)}
      where ${and(
        filter(JOB_OWNERS[kind]),
        isCompletedAudioJob,
        isNotNull(jobs.outputPath),
        gt(variations.sourceSampleRateHz, 0),
        gt(variations.sourceChannelCount, 0),
        gte(variations.trimStartFrame, 0),
        gt(variations.trimEndFrame, variations.trimStartFrame),
        lte(variations.trimEndFrame, variations.sourceFrameCount),
      )}`;
  });
  return sql`(${sql.join(selections, sql` union all `)}) as audio`;
}

/** As JSON, in which the 64-bit frame counts are plain numbers. */
async function readAudio(db: Database, source: SQL) {
  const { rows } = await db.execute<{ audio: PlaylistAudio }>(sql`
    select json_build_object(
      'generationJobId', job_id, 'projectKind', kind, 'projectId', item_id,
      'variationId', variation_id, 'title', title, 'ordinal', ordinal, 'isOfficial', is_official,
      'sourceSampleRateHz', source_sample_rate_hz, 'sourceChannelCount', source_channel_count,
      'sourceFrameCount', source_frame_count,
      'trim', json_build_object('startFrame', trim_start_frame, 'endFrame', trim_end_frame)
    ) as audio
    from ${source}`);
  return rows.map((row) => row.audio);
}
