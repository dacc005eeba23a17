/*
 * Drizzle tables for saved composer presets of samples, tones, sound effects and songs. Names and
 * prompts come from two nested functions, and the musical and treatment fields from three more, so
 * a field added to one of these appears in several tables. What the user may leave open is kept in
 * "advanced" text columns that are never null, next to required columns such as the duration or
 * the generation mode.
 */
import { doublePrecision, integer, pgTable, text } from "drizzle-orm/pg-core";
import type { MusicalKey, MusicalKeyChoice } from "../../../shared/musical-keys";
import {
  generationMode,
  id,
  lyriaOptions,
  lyrics,
  musicalKey,
  playbackIntent,
  qwenFills,
  sampleType,
  songModelId,
  soundFxStyle,
  tempoChoice,
  timestamps,
  toneShape,
  toneType,
} from "./columns";

export const samplePresets = pgTable("sample_presets", {
  ...promptedPreset(),
  generationType: sampleType(),
  ...musicalRecipe(),
  ...timestamps(),
  playbackIntent: playbackIntent(),
  ...lyrics(),
  ...lyriaOptions(),
});

export const tonePresets = pgTable("tone_presets", {
  ...promptedPreset(),
  generationType: toneType(),
  ...musicalRecipe(),
  ...timestamps(),
  ...toneShape(),
});

/**
 * advancedMood stands alone here because advancedDirection() would also bring format, genre,
 * subgenre and style.
 */
export const soundFxPresets = pgTable("sound_fx_presets", {
  ...promptedPreset(),
  durationSeconds: doublePrecision("duration_seconds").notNull(),
  style: soundFxStyle(),
  advancedMood: freeText("advanced_mood"),
  ...advancedTreatment(),
  ...timestamps(),
  playbackIntent: playbackIntent(),
});

/**
 * Songs start from namedPreset(), with a direction in place of the prompt and a model column of
 * their own. A row holds the simple choices and the advanced texts side by side, whatever its
 * generationMode. An insert without a subgenre gets "surprise".
 */
export const songPresets = pgTable("song_presets", {
  ...namedPreset(),
  direction: text("direction").notNull(),
  generationMode: generationMode(),
  catalogVersion: text("catalog_version").notNull(),
  simpleGenreId: text("simple_genre_id").notNull(),
  simpleStyleId: text("simple_style_id").notNull(),
  simpleMoodId: text("simple_mood_id").notNull(),
  simpleTempoChoice: tempoChoice("simple_tempo_choice").notNull(),
  musicalKeyChoice: text("musical_key_choice").$type<MusicalKeyChoice>().notNull(),
  simpleLengthId: text("simple_length_id", {
    enum: ["extra-short", "short", "medium", "long", "extra-long"],
  }).notNull(),
  advancedDuration: freeText("advanced_duration"),
  ...advancedDirection(),
  advancedTempo: freeText("advanced_tempo"),
  advancedMusicalKey: freeText("advanced_musical_key").$type<MusicalKey | "">(),
  advancedInstruments: freeText("advanced_instruments"),
  ...advancedTreatment(),
  ...qwenFills(),
  ...timestamps(),
  simpleSubgenreId: text("simple_subgenre_id").notNull().default("surprise"),
  modelId: songModelId(),
  ...lyrics(),
  ...lyriaOptions(),
});

function namedPreset() {
  return {
    id: id(),
    name: text("name").notNull(),
    /** Unique in its table. */
    normalizedName: text("normalized_name").notNull(),
  };
}

function promptedPreset() {
  return {
    ...namedPreset(),
    prompt: text("prompt").notNull(),
    generationMode: generationMode(),
    modelId: text("model_id").notNull(),
  };
}

/**
 * Not the function of the same name for variations: this one has a required duration and the
 * advanced texts, and leaves the model to promptedPreset().
 */
function musicalRecipe() {
  return {
    durationSeconds: doublePrecision("duration_seconds").notNull(),
    tempoBpm: integer("tempo_bpm").notNull(),
    musicalKey: musicalKey().notNull(),
    ...advancedDirection(),
    advancedInstruments: freeText("advanced_instruments"),
    ...advancedTreatment(),
  };
}

function advancedDirection() {
  return {
    advancedFormat: freeText("advanced_format"),
    advancedGenre: freeText("advanced_genre"),
    advancedSubgenre: freeText("advanced_subgenre"),
    advancedStyle: freeText("advanced_style"),
    advancedMood: freeText("advanced_mood"),
  };
}

/**
 * Even the seed is text, so it can be empty or hold something that isn't a number; whoever reads
 * it has to parse it.
 */
function advancedTreatment() {
  return {
    advancedProduction: freeText("advanced_production"),
    advancedRecordingMedium: freeText("advanced_recording_medium"),
    advancedEffects: freeText("advanced_effects"),
    advancedSeed: freeText("advanced_seed"),
  };
}

/** A composer field as it was typed; empty when it was left open. */
function freeText(name: string) {
  return text(name).notNull().default("");
}
