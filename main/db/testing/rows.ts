/*
 * Helpers that write and read rows through plain SQL, and sample rows to use with them. The rows
 * are built up by spreading: small shared parts come first, and a later spread or field replaces
 * an earlier one of the same name. Keys are the SQL column names, not the Drizzle property names,
 * so the rows can also fit a table as it was before a later column.
 */
import { randomUUID } from "node:crypto";
import type { Transaction } from "@electric-sql/pglite";

// Rows by their column names, for tests of the tables themselves and of their earlier shapes.

export type Row = Record<string, unknown>;

type Sql = Pick<Transaction, "query">;

/**
 * Keys and values of an object come in the same order, so value n belongs to $n. The arrays turn
 * into comma-separated text: { name, prompt } gives (name,prompt) VALUES ($1,$2). Names enter the
 * SQL unquoted and only values are bound, so pass plain lower-case names. An empty row makes a
 * statement that Postgres refuses.
 */
export async function insertRow(sql: Sql, table: string, row: Row) {
  const columns = Object.keys(row);
  const places = columns.map((_column, index) => `$${index + 1}`);
  await sql.query(`INSERT INTO ${table} (${columns}) VALUES (${places})`, Object.values(row));
}

/** Returns the row's id. */
export async function insertWithId(sql: Sql, table: string, row: Row) {
  const id = randomUUID();
  // The row comes last, so it must not bring an id: that one would be stored, and the generated
  // one returned.
  await insertRow(sql, table, { id, ...row });
  return id;
}

/** The first column of what the query finds. */
export async function columnOf(sql: Sql, query: string) {
  // Rows as arrays let the first value be taken without knowing its column's name.
  const { rows } = await sql.query<unknown[]>(query, [], { rowMode: "array" });
  return rows.map(([value]) => value);
}

export const PROJECT = { title: "Rain", initial_user_prompt: "rain" };

export const SONG_PROJECT = { title: "Rain", title_source: "manual" };

const VARIATION = {
  ordinal: 1,
  user_prompt: "rain",
  generation_mode: "simple",
  duration_seconds: 10,
  seed: 7,
  fallback_prompt: "rain",
  compiled_prompt: "rain",
};

const MEDIUM = { model_id: "stable-audio-3-medium" };
const TEMPO_AND_KEY = { tempo_bpm: 120, musical_key: "D♭ major" };
const MUSIC = { generation_type: "music", ...TEMPO_AND_KEY };
const RINGTONE = {
  generation_type: "ringtone",
  ...TEMPO_AND_KEY,
  opening_style: "immediate",
  ending_style: "loopable",
};
const LOOP = { playback_intent: "loop" };

/**
 * The FIRST_ rows lack a column that their fuller twins add: playback_intent here and in the
 * presets, sigma_max in the audio job.
 */
export const FIRST_SAMPLE_VARIATION = { ...VARIATION, ...MEDIUM, ...MUSIC, format: "Band" };
export const SAMPLE_VARIATION = { ...FIRST_SAMPLE_VARIATION, ...LOOP };
export const SOUND_FX_VARIATION = { ...VARIATION, ...MEDIUM, ...LOOP };
export const TONE_VARIATION = { ...VARIATION, ...MEDIUM, ...RINGTONE, ...LOOP, format: "Band" };

const SONG_FIELDS =
  "format genre subgenre style mood tempo musical_key instruments production recording_medium effects duration seed";

/**
 * The field names become format_source, genre_source and so on, each "stock". The duration of 120
 * replaces the 10 from VARIATION because it is spread earlier.
 */
export const SONG_VARIATION = {
  ...VARIATION,
  ...TEMPO_AND_KEY,
  ...Object.fromEntries(SONG_FIELDS.split(" ").map((field) => [`${field}_source`, "stock"])),
  catalog_version: "v1",
  duration_seconds: 120,
};

const PRESET = { name: "Rain", normalized_name: "rain", generation_mode: "simple" };
const PROMPTED_PRESET = { ...PRESET, ...MEDIUM, prompt: "", duration_seconds: 10 };

export const FIRST_SAMPLE_PRESET = { ...PROMPTED_PRESET, ...MUSIC };
export const SAMPLE_PRESET = { ...FIRST_SAMPLE_PRESET, ...LOOP };
export const SOUND_FX_PRESET = { ...PROMPTED_PRESET, ...LOOP };
export const TONE_PRESET = { ...PROMPTED_PRESET, ...RINGTONE, ...LOOP };
export const SONG_PRESET = {
  ...PRESET,
  direction: "",
  catalog_version: "v1",
  simple_genre_id: "pop",
  simple_style_id: "dream",
  simple_mood_id: "calm",
  simple_tempo_choice: "slow",
  musical_key_choice: "surprise",
  simple_length_id: "short",
};

/**
 * Incomplete by itself: the job rows below add the required kind and the columns that go with it.
 */
export const JOB = { ...MEDIUM, prompt: "rain", status: "queued" };

export const FIRST_AUDIO_JOB = {
  ...JOB,
  kind: "stable-audio",
  seconds: 10,
  steps: 8,
  seed: 7,
  cfg: 1,
  weights_path: "/weights",
};
export const AUDIO_JOB = { ...FIRST_AUDIO_JOB, sigma_max: 1 };
export const QWEN_JOB = {
  ...JOB,
  kind: "qwen",
  model_size: "1.7B",
  model_path: "/qwen",
  max_tokens: 100,
  temperature: 1,
};

export const TOLMIRA_PROJECT = { name: "Album", cover_gradient: "dusk" };
