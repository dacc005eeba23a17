import { bigint, boolean, integer, text, timestamp, uuid } from "drizzle-orm/pg-core";
import type {
  GenerationMode,
  PlaybackIntent,
  SampleGenerationType,
  SoundFxStyle,
} from "../../../shared/kinds/generated-audio-recipes";
import type {
  ToneEndingStyle,
  ToneGenerationType,
  ToneOpeningStyle,
} from "../../../shared/kinds/tone-types";
import type { LyricsMode, VocalArrangement } from "../../../shared/lyria";
import type { MusicalKey } from "../../../shared/musical-keys";

// Columns that several tables share. They are functions because a column belongs to one table.

/** The writer chooses the UUID. */
export const id = () => uuid("id").primaryKey();

export const time = (name: string) => timestamp(name, { withTimezone: true });

export const createdAt = () => time("created_at").notNull().defaultNow();

/** No trigger moves it: every update sets it itself. */
export const updatedAt = () => time("updated_at").notNull().defaultNow();

export const timestamps = () => ({ createdAt: createdAt(), updatedAt: updatedAt() });

/** Frame and byte counts stay far below 2^53, so they are read as plain numbers. */
export const largeCount = (name: string) => bigint(name, { mode: "number" });

export const flag = (name: string) => boolean(name).notNull().default(false);

export const textList = (name: string) => text(name).array().notNull().default([]);

export const musicalKey = () => text("musical_key").$type<MusicalKey>();

export const generationMode = () => text("generation_mode").$type<GenerationMode>().notNull();

export const playbackIntent = () => text("playback_intent").$type<PlaybackIntent>().notNull();

export const sampleType = () => text("generation_type").$type<SampleGenerationType>().notNull();

export const soundFxStyle = () => text("style").$type<SoundFxStyle>().notNull().default("auto");

export const toneType = () => text("generation_type").$type<ToneGenerationType>().notNull();

export const toneShape = () => ({
  openingStyle: text("opening_style").$type<ToneOpeningStyle>().notNull(),
  endingStyle: text("ending_style").$type<ToneEndingStyle>().notNull(),
  playbackIntent: playbackIntent(),
});

export const songModelId = () => text("model_id").notNull().default("stable-audio-3-medium");

export const tempoChoice = (name: string) =>
  text(name, { enum: ["surprise", "slow", "medium", "fast", "very-fast"] });

export const lyricsMode = () => text("lyrics_mode").$type<LyricsMode>();

export const lyrics = () => ({
  lyricsMode: lyricsMode().notNull().default("instrumental"),
  lyricsText: text("lyrics_text").notNull().default(""),
});

export const lyriaOptions = () => ({
  vocalArrangement: text("vocal_arrangement")
    .$type<VocalArrangement>()
    .notNull()
    .default("accompanied"),
  /** The length that was asked for, roughly. The audio has its own. */
  targetDurationSeconds: integer("target_duration_seconds"),
});

/** How every variation begins. Its project is `projectId` whatever the column is called. */
export const variationHead = (projectColumn: string) => ({
  id: id(),
  projectId: uuid(projectColumn).notNull(),
  /** Counts from 1 within the project. */
  ordinal: integer("ordinal").notNull(),
  /** At most one per project, checked row by row: clear the old mark before setting the new. */
  isOfficial: flag("is_official"),
  userPrompt: text("user_prompt").notNull(),
  generationMode: generationMode(),
});

export const musicalDirection = () => ({
  genre: text("genre"),
  subgenre: text("subgenre"),
  style: text("style"),
  mood: text("mood"),
});

export const soundTreatment = () => ({
  production: text("production"),
  recordingMedium: text("recording_medium"),
  effects: textList("effects"),
});

export const prompts = () => ({
  /** Compiled at submission from the user's own words and the recipe. */
  fallbackPrompt: text("fallback_prompt").notNull(),
  /** What the generation runs with: the fallback, until a preparation job replaces it. */
  compiledPrompt: text("compiled_prompt").notNull(),
});

/** All null until the generation has finished, then all set. */
export const audioShape = () => ({
  sourceSampleRateHz: integer("source_sample_rate_hz"),
  sourceChannelCount: integer("source_channel_count"),
  sourceFrameCount: largeCount("source_frame_count"),
  trimStartFrame: largeCount("trim_start_frame"),
  /** The frame after the last one kept. */
  trimEndFrame: largeCount("trim_end_frame"),
});

/** The values of a song's recipe that the prompt-assist model is asked to choose. */
export const qwenFills = () => ({
  qwenFillFormat: flag("qwen_fill_format"),
  qwenFillGenre: flag("qwen_fill_genre"),
  qwenFillSubgenre: flag("qwen_fill_subgenre"),
  qwenFillStyle: flag("qwen_fill_style"),
  qwenFillMood: flag("qwen_fill_mood"),
  qwenFillTempo: flag("qwen_fill_tempo"),
  qwenFillMusicalKey: flag("qwen_fill_musical_key"),
  qwenFillInstruments: flag("qwen_fill_instruments"),
  qwenFillProduction: flag("qwen_fill_production"),
  qwenFillRecordingMedium: flag("qwen_fill_recording_medium"),
  qwenFillEffects: flag("qwen_fill_effects"),
  qwenFillDuration: flag("qwen_fill_duration"),
  qwenFillSeed: flag("qwen_fill_seed"),
});
