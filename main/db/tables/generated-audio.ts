/*
 * Drizzle tables for generated samples, sound effects and tones. A kind has one table of projects
 * and one of variations, which name their project in the column passed to variationHead(); samples
 * and sound effects also have tags and a table that joins them to projects. The functions at the
 * end build what these tables share, and as hoisted declarations they can be called above their
 * definitions. A call makes new column builders, so twin tables share a shape but no column
 * objects.
 */
import { doublePrecision, integer, pgTable, text, uuid } from "drizzle-orm/pg-core";
import type { SampleModelId, SoundFxModelId } from "../../../shared/kinds/generated-audio-recipes";
import type { ToneModelId } from "../../../shared/kinds/tone-types";
import {
  audioShape,
  createdAt,
  id,
  lyriaOptions,
  lyrics,
  musicalDirection,
  musicalKey,
  playbackIntent,
  prompts,
  sampleType,
  soundFxStyle,
  soundTreatment,
  textList,
  timestamps,
  toneShape,
  toneType,
  variationHead,
} from "./columns";

// Twin tables come from one function, so they have one type and one store can serve them all.
export type ProjectTable = ReturnType<typeof projectTable>;
export type TagTable = ReturnType<typeof tagTable>;
export type TagAssignmentTable = ReturnType<typeof tagAssignmentTable>;

export const sampleProjects = projectTable("sample_projects");
export const soundFxProjects = projectTable("sound_fx_projects");
export const toneProjects = projectTable("tone_projects");

export const sampleVariations = pgTable("sample_variations", {
  ...variationHead("sample_project_id"),
  generationType: sampleType(),
  ...musicalRecipe<SampleModelId>(),
  // The Lyria models take no seed, and only the clip model has a fixed length.
  durationSeconds: doublePrecision("duration_seconds"),
  seed: integer("seed"),
  ...prompts(),
  ...audioShape(),
  ...timestamps(),
  playbackIntent: playbackIntent(),
  ...lyrics(),
  ...lyriaOptions(),
});

/**
 * There is no tempo or musical key here, so the table takes soundTreatment() directly and not
 * through musicalRecipe(). An insert must give a duration and a seed, both of which a sample may
 * leave null.
 */
export const soundFxVariations = pgTable("sound_fx_variations", {
  ...variationHead("sound_fx_project_id"),
  modelId: text("model_id").$type<SoundFxModelId>().notNull(),
  style: soundFxStyle(),
  mood: text("mood"),
  ...soundTreatment(),
  durationSeconds: doublePrecision("duration_seconds").notNull(),
  seed: integer("seed").notNull(),
  ...prompts(),
  ...audioShape(),
  ...timestamps(),
  playbackIntent: playbackIntent(),
});

export const toneVariations = pgTable("tone_variations", {
  ...variationHead("tone_project_id"),
  generationType: toneType(),
  ...musicalRecipe<ToneModelId>(),
  durationSeconds: doublePrecision("duration_seconds").notNull(),
  seed: integer("seed").notNull(),
  ...prompts(),
  ...audioShape(),
  ...timestamps(),
  ...toneShape(),
});

export const sampleTags = tagTable("sample_tags");
export const soundFxTags = tagTable("sound_fx_tags");

/**
 * The second name is the SQL column behind projectId: code says projectId for either kind, while
 * the database sees sample_project_id here and sound_fx_project_id below.
 */
export const sampleTagAssignments = tagAssignmentTable(
  "sample_tag_assignments",
  "sample_project_id",
);
export const soundFxTagAssignments = tagAssignmentTable(
  "sound_fx_tag_assignments",
  "sound_fx_project_id",
);

/**
 * titleSource becomes "default" when an insert leaves it out. Its enum narrows the TypeScript type
 * and adds no check in the database.
 */
function projectTable(name: string) {
  return pgTable(name, {
    id: id(),
    title: text("title").notNull(),
    initialUserPrompt: text("initial_user_prompt").notNull(),
    ...timestamps(),
    titleSource: text("title_source", { enum: ["manual", "qwen", "default"] })
      .notNull()
      .default("default"),
  });
}

/**
 * ModelId exists for the compiler alone: $type changes what TypeScript accepts as modelId, while
 * samples and tones get the same text column.
 */
function musicalRecipe<ModelId extends string>() {
  return {
    modelId: text("model_id").$type<ModelId>().notNull(),
    format: text("format").notNull(),
    ...musicalDirection(),
    tempoBpm: integer("tempo_bpm").notNull(),
    musicalKey: musicalKey().notNull(),
    instruments: textList("instruments"),
    ...soundTreatment(),
  };
}

function tagTable(name: string) {
  return pgTable(name, {
    id: id().defaultRandom(),
    name: text("name").notNull(),
    /** Unique in its table. */
    normalizedName: text("normalized_name").notNull(),
    createdAt: createdAt(),
  });
}

function tagAssignmentTable(name: string, projectColumn: string) {
  return pgTable(name, {
    projectId: uuid(projectColumn).notNull(),
    tagId: uuid("tag_id").notNull(),
    createdAt: createdAt(),
  });
}
