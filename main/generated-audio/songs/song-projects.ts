import { desc, sql } from "drizzle-orm";
import { SONG_AUDIO_INPUT_SAMPLE_RATE_HZ } from "../../../shared/kinds/song-audio-inputs";
import type { SongProjectSummary, SongVariationView } from "../../../shared/kinds/song-views";
import { inferenceJobs as jobs, songAudioInputs, songVariations } from "../../db/schema";
import { JOB_OWNERS } from "../../inference/jobs/job-owners";
import type { GeneratedAudioKind } from "../kind";
import { lyriaPromptAndLength, lyriaSettingsOf } from "../lyria-takes";
import { getProject } from "../project-views";
import { songAudioInputPath } from "./audio-inputs/input-paths";
import {
  planOrphanedInputRemoval,
  sweepOrphanedSongAudioInputs,
} from "./audio-inputs/input-removal";
import { requireSongAudioInput } from "./audio-inputs/song-audio-inputs";
import { recipeFromRow } from "./song-columns";
import { decideSongPreparation } from "./song-reconciliation";
import { SONG_TEXTS } from "./song-texts";
import { SONG_PREPARATION_SETTINGS } from "./text-jobs/preparation-prompts";
import { SONG_TITLE_SETTINGS } from "./text-jobs/song-titles";

export const SONG_KIND: GeneratedAudioKind<{
  table: typeof songVariations;
  summary: SongProjectSummary;
  variation: SongVariationView;
  related: { displayName: string; frameCount: number } | null;
}> = {
  id: "song",
  ...JOB_OWNERS.song,
  texts: SONG_TEXTS,
  tags: null,

  decidePreparation: decideSongPreparation,
  textOperations: {
    "song-preparation": async () => SONG_PREPARATION_SETTINGS,
    "song-title": async () => SONG_TITLE_SETTINGS,
  },
  // A title job starts again at attempt 0, so the highest attempt is not the latest job.
  preparationOrder: [
    sql`exists (select from ${jobs} as held where held.blocked_by_job_id = ${jobs.id}) desc`,
    desc(jobs.createdAt),
    desc(jobs.attempt),
    desc(jobs.id),
  ],

  projectColumns: ["titleSource", "qwenFillTitle"],
  previewColumns: ["mood", "subgenre"],
  summaryColumns: ["userPrompt", "tempoBpm"],
  summaryView: ({ head, previewed, state, storedStatus, timestamps }) => ({
    ...head,
    previewPrompt: previewed?.userPrompt ?? null,
    tempoBpm: previewed?.tempoBpm ?? null,
    ...state,
    status: storedStatus,
    ...timestamps,
  }),

  related: sql`(
    select json_build_object('displayName', input.display_name, 'frameCount', input.frame_count)
    from ${songAudioInputs} as input where input.id = ${songVariations.audioInputId})`,
  variationView: ({ state, seeds, outcome }, row, job, input) => ({
    id: row.id,
    songProjectId: row.projectId,
    userPrompt: row.userPrompt,
    ...state,
    ...lyriaPromptAndLength(row),
    ...lyriaSettingsOf(row),
    generatedText: job.generatedText,
    tempoBpm: job.tempoBpm,
    musicalKey: row.musicalKey,
    ...seeds,
    recipe: recipeFromRow(row),
    audioInput:
      input && row.audioInputId !== null && row.audioInputStrength !== null
        ? {
            id: row.audioInputId,
            displayName: input.displayName,
            strength: row.audioInputStrength,
            durationSeconds: input.frameCount / SONG_AUDIO_INPUT_SAMPLE_RATE_HZ,
          }
        : null,
    ...outcome,
  }),

  renameColumns: { qwenFillTitle: false },
  planOrphanRemoval: planOrphanedInputRemoval,
  audioInputs: {
    requirePath: async (id) => songAudioInputPath((await requireSongAudioInput(id)).id),
    recover: sweepOrphanedSongAudioInputs,
  },
};

export const getSongProject = (projectId: string) => getProject(SONG_KIND, projectId);
