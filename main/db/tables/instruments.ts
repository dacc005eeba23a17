/*
 * Drizzle tables for the saved state of three instruments: jam, collider and vorel. Each has a
 * table of settings put together from the small functions at the end, so a setting that two
 * instruments share has the same name, type and nullability in both. Collider and vorel also keep
 * prompt nodes, one row per node, and jam keeps texts by mode and slot. Changing one of the
 * functions changes the tables of several instruments at once.
 */
import { boolean, doublePrecision, integer, pgTable, text } from "drizzle-orm/pg-core";
import { id, timestamps, updatedAt } from "./columns";

export const jamSettings = pgTable("jam_settings", {
  ...settingsHead(),
  mode: playMode(),
  promptText: text("prompt_text").notNull(),
  presetIndex: integer("preset_index").notNull(),
  ...sampling(),
  noteStrength: amount("note_strength"),
  /** The strength of the text prompt. */
  styleStrength: amount("style_strength"),
  drumStrength: amount("drum_strength"),
  ...output(),
  autoStrumEnabled: boolean("auto_strum_enabled").notNull(),
  ...midiInput(["computer", "midi", "off"]),
  ...timestamps(),
});

/** The user's own text in place of a factory preset's. */
export const jamPresetOverrides = pgTable("jam_preset_overrides", {
  mode: playMode(),
  slotIndex: integer("slot_index").notNull(),
  promptText: text("prompt_text").notNull(),
  updatedAt: updatedAt(),
});

/**
 * Collider has no play mode, and its MIDI input can't be "computer" as it can for the other two.
 */
export const colliderSettings = pgTable("collider_settings", {
  ...settingsHead(),
  ...sampling(),
  ...output(),
  physicsSpeed: amount("physics_speed"),
  collisionsEnabled: boolean("collisions_enabled").notNull(),
  ...listener(),
  ...midiInput(["midi", "off"]),
  ...timestamps(),
});

export const colliderPromptNodes = pgTable("collider_prompt_nodes", {
  ...nodeHead(),
  ...nodeLook(),
  ...timestamps(),
});

export const vorelSettings = pgTable("vorel_settings", {
  ...settingsHead(),
  mode: playMode(),
  mixMode: text("mix_mode", { enum: ["list", "surface"] }).notNull(),
  ...sampling(),
  promptStrength: amount("prompt_strength"),
  noteStrength: amount("note_strength"),
  drumStrength: amount("drum_strength"),
  ...output(),
  midiGateEnabled: boolean("midi_gate_enabled").notNull(),
  autoStrumEnabled: boolean("auto_strum_enabled").notNull(),
  ...listener(),
  ...midiInput(["computer", "midi", "off"]),
  ...timestamps(),
});

/**
 * These are collider's nodes with a weight added.
 */
export const vorelPromptNodes = pgTable("vorel_prompt_nodes", {
  ...nodeHead(),
  weight: amount("weight"),
  ...nodeLook(),
  ...timestamps(),
});

/** Each instrument has one row of settings, id 1. */
function settingsHead() {
  // The key has no default, so the insert that makes the row must name its id.
  return { id: integer("id").primaryKey(), selectedModelId: text("selected_model_id").notNull() };
}

function playMode() {
  return text("mode", { enum: ["jam", "solo"] }).notNull();
}

function sampling() {
  return { temperature: amount("temperature"), topK: integer("top_k").notNull() };
}

function output() {
  return {
    volumeDb: amount("volume_db"),
    bufferFrames: integer("buffer_frames").notNull(),
    drumless: boolean("drumless").notNull(),
  };
}

function listener() {
  return { listenerX: amount("listener_x"), listenerY: amount("listener_y") };
}

/**
 * Drizzle wants a list of at least one value for an enum, hence the tuple type. The literals pass
 * into the column's type: with ["midi", "off"], assigning "computer" doesn't compile. The source
 * may be null, whatever the mode.
 */
function midiInput<const Mode extends string>(modes: [Mode, ...Mode[]]) {
  return {
    midiInputMode: text("midi_input_mode", { enum: modes }).notNull(),
    selectedMidiSourceUid: text("selected_midi_source_uid"),
  };
}

function nodeHead() {
  return {
    id: id().defaultRandom(),
    /** Unique, checked row by row: a new order is written as a whole new set of nodes. */
    sortOrder: integer("sort_order").notNull(),
    promptText: text("prompt_text").notNull(),
  };
}

function nodeLook() {
  return { x: amount("x"), y: amount("y"), colorIndex: integer("color_index").notNull() };
}

/**
 * Required and without a default, so a settings row has to be inserted with its amounts complete.
 */
function amount(name: string) {
  return doublePrecision(name).notNull();
}
