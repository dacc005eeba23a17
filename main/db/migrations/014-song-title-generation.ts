/*
 * Swaps the check on an inference job's operation for one whose list includes 'song-title'.
 */
import { replaceCheck } from "./fragments";
import type { Migration } from "./migration";

/**
 * A NULL operation still passes, because IN then yields NULL.
 */
const IS_OPERATION = `operation IN (
  'prompt-enhancement', 'sample-preparation', 'sound-fx-preparation', 'tone-preparation',
  'song-preparation', 'song-title')`;

export const songTitleGeneration: Migration = {
  id: "014_song_title_generation",
  description: "Add a dedicated Qwen Song title-generation operation",
  sql: replaceCheck("inference_jobs", "operation", IS_OPERATION),
};
