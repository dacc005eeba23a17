/*
 * Adds a vocal arrangement to variations, presets and jobs, with 'accompanied' for the rows
 * already there. Jobs are recognised as Lyria by kind, the other tables by model.
 */
import { IS_LYRIA_MODEL } from "./fragments";
import type { Migration } from "./migration";

/**
 * IS TRUE turns a NULL lyrics_mode into false; otherwise an a cappella row without a mode would
 * yield NULL and pass.
 */
const addVocalArrangement = (table: string, isLyria: string) => `
ALTER TABLE ${table} ADD COLUMN vocal_arrangement TEXT NOT NULL DEFAULT 'accompanied'
  CONSTRAINT ${table}_vocal_arrangement_check CHECK (
    vocal_arrangement = 'accompanied' OR (
      vocal_arrangement = 'a-cappella' AND ${isLyria}
      AND (lyrics_mode IN ('generated', 'custom')) IS TRUE
    )
  );`;

export const lyriaVocalArrangement: Migration = {
  id: "023_lyria_vocal_arrangement",
  description: "Persist Lyria a cappella arrangement independently from lyrics",
  sql: `
${addVocalArrangement("sample_variations", IS_LYRIA_MODEL)}
${addVocalArrangement("song_variations", IS_LYRIA_MODEL)}
${addVocalArrangement("sample_presets", IS_LYRIA_MODEL)}
${addVocalArrangement("song_presets", IS_LYRIA_MODEL)}
${addVocalArrangement("inference_jobs", "kind = 'lyria'")}
`,
};
