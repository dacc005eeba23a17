/*
 * Drizzle tables for songs: projects, their variations and the audio that a variation may start
 * from. A variation stores its recipe as values, and beside them who chose them, in columns made
 * by source(). Its audioInputId names a row of the audio inputs.
 */
import { doublePrecision, integer, pgTable, text, uuid } from "drizzle-orm/pg-core";
import {
  audioShape,
  createdAt,
  flag,
  id,
  largeCount,
  lyriaOptions,
  lyrics,
  musicalDirection,
  musicalKey,
  prompts,
  qwenFills,
  songModelId,
  soundTreatment,
  tempoChoice,
  textList,
  timestamps,
  variationHead,
} from "./columns";

/**
 * Unlike the other kinds' projects, a song project stores no initial prompt, and its titleSource
 * has no default.
 */
export const songProjects = pgTable("song_projects", {
  id: id(),
  title: text("title").notNull(),
  titleSource: source("title_source"),
  qwenFillTitle: flag("qwen_fill_title"),
  ...timestamps(),
});

/**
 * A value may be null where its source may not: a row without a seed must still fill seedSource.
 * Thirteen such source columns have to be given at insert, from formatSource to seedSource.
 */
export const songVariations = pgTable("song_variations", {
  ...variationHead("song_project_id"),
  catalogVersion: text("catalog_version").notNull(),
  format: text("format"),
  ...musicalDirection(),
  tempoChoice: tempoChoice("tempo_choice"),
  tempoBpm: integer("tempo_bpm"),
  musicalKey: musicalKey().notNull(),
  instruments: textList("instruments"),
  ...soundTreatment(),
  durationSeconds: doublePrecision("duration_seconds"),
  seed: integer("seed"),
  ...prompts(),
  formatSource: source("format_source"),
  genreSource: source("genre_source"),
  subgenreSource: source("subgenre_source"),
  styleSource: source("style_source"),
  moodSource: source("mood_source"),
  tempoSource: source("tempo_source"),
  musicalKeySource: source("musical_key_source"),
  instrumentsSource: source("instruments_source"),
  productionSource: source("production_source"),
  recordingMediumSource: source("recording_medium_source"),
  effectsSource: source("effects_source"),
  durationSource: source("duration_source"),
  seedSource: source("seed_source"),
  ...qwenFills(),
  ...audioShape(),
  ...timestamps(),
  audioInputId: uuid("audio_input_id"),
  audioInputStrength: doublePrecision("audio_input_strength"),
  ...lyrics(),
  modelId: songModelId(),
  ...lyriaOptions(),
});

/** Audio that a song may start from. A row can't be deleted while a variation or a job names it. */
export const songAudioInputs = pgTable("song_audio_inputs", {
  id: id(),
  displayName: text("display_name").notNull(),
  sampleRateHz: integer("sample_rate_hz").notNull(),
  channelCount: integer("channel_count").notNull(),
  frameCount: largeCount("frame_count").notNull(),
  byteLength: largeCount("byte_length").notNull(),
  createdAt: createdAt(),
});

/** Who or what chose a value. */
function source(name: string) {
  // The list narrows the TypeScript type alone; a new origin added here needs the database to
  // accept it too.
  return text(name, { enum: ["manual", "stock", "random", "qwen", "default"] }).notNull();
}
