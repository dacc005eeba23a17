import { TIMESTAMPS } from "./fragments";

const between = (column: string, lowest: number, highest: number) =>
  `${column} DOUBLE PRECISION NOT NULL CHECK (${column} BETWEEN ${lowest} AND ${highest})`;

const presetSlotRule = (column: string) =>
  `CHECK (${column} BETWEEN 0 AND CASE mode WHEN 'jam' THEN 38 ELSE 27 END)`;

// The pattern is tested in a CASE because the engine may otherwise try the cast first.
const midiInputColumns = (modes: string) => `
  midi_input_mode TEXT NOT NULL CHECK (midi_input_mode IN (${modes})),
  selected_midi_source_uid TEXT CHECK (
    CASE WHEN selected_midi_source_uid ~ '^-?[1-9][0-9]{0,9}$'
      THEN selected_midi_source_uid::BIGINT BETWEEN -2147483648 AND 2147483647
      ELSE selected_midi_source_uid IS NULL
    END
  ),
  CHECK (midi_input_mode = 'midi' OR selected_midi_source_uid IS NULL)`;

const SETTINGS_HEAD = `
  id INTEGER PRIMARY KEY CHECK (id = 1),
  selected_model_id TEXT NOT NULL
    CHECK (selected_model_id IN ('magenta-realtime-2-small', 'magenta-realtime-2-base'))`;

const MODE = "mode TEXT NOT NULL CHECK (mode IN ('jam', 'solo'))";

const PROMPT_TEXT = "prompt_text TEXT NOT NULL CHECK (char_length(prompt_text) BETWEEN 1 AND 1000)";

const SAMPLING = `
  ${between("temperature", 0, 3)},
  top_k INTEGER NOT NULL CHECK (top_k BETWEEN 1 AND 1024)`;

const OUTPUT = `
  ${between("volume_db", -60, 0)},
  buffer_frames INTEGER NOT NULL CHECK (buffer_frames IN (2048, 4096, 8192)),
  drumless BOOLEAN NOT NULL`;

const LISTENER = `
  ${between("listener_x", 0, 1)},
  ${between("listener_y", 0, 1)}`;

const NODE_HEAD = `
  id UUID PRIMARY KEY DEFAULT gen_random_uuid(),
  sort_order INTEGER NOT NULL UNIQUE CHECK (sort_order BETWEEN 0 AND 5),
  ${PROMPT_TEXT}`;

const NODE_LOOK = `
  ${between("x", 0, 1)},
  ${between("y", 0, 1)},
  color_index INTEGER NOT NULL CHECK (color_index BETWEEN 0 AND 7)`;

const COLLIDER_SUGGESTIONS = `
  'Dreamy Ambient Pads',
  'Jazz Piano Trio',
  'Electro Synthpop',
  'Chiptune',
  'Synthwave',
  'Jazz Guitar',
  'Saturated Gamelan Choir',
  'Flamenco Nylon Guitar Rasgueado',
  'Reggae Rhythm Guitar',
  'Synthpop Groove Club Mix',
  'Fast Swing Jazz Clarinet and Guitar',
  'Afrobeat Band with Horns and Complex Drums',
  'French House Disco Loops Filter Sweeps',
  'Country Banjo Picking',
  'R&B Smooth Keys',
  'Soft Rock',
  'Cyberpunk Synthwave Mariachi Horns',
  'Trap Beat with Sampled Funk',
  'UK Post-Dubstep String Quartet',
  'African Kalimba',
  'Lo-fi Hip Hop Beat',
  'Smooth Bossa Nova',
  'West African Kora Polyrhythms',
  'Danceable Latin Jazz Salsa with Trombone',
  'Celtic Fiddle Jig',
  'Acoustic Folk Guitar',
  'Church Organ',
  'Surf Rock Guitar',
  'Cavernous Endless Reverb Electric Guitar Swells',
  'Japanese Koto',
  'Gritty Garage Rock',
  'Indian Classical Sitar and Tabla Raga',
  'Middle Eastern Oud and Darbuka Groove',
  'Ambient IDM Glitch Beats',
  'Euphoric Washed-Out Noise Pop Fuzz',
  'Andean Pan Flute Mountain Melody',
  'Balinese Gamelan Metallic Percussion',
  'Dark Cinematic Soundtrack',
  'Brazilian Samba Batucada Percussion Ensemble',
  'Heavily Digitally Distorted Harp Shimmer',
  'Warm Vinyl Crackle Dusty Organ Chords',
  'Supersaw Complextro Chords',
  'Melodramatic Tremolo Mandolin',
  'Trance Arpeggiated Synth',
  'Baroque Cello Meets 90s Trance Euphoria',
  'Polka Accordion',
  'Dubstep Wobble Bass Synth',
  'Medieval Rain',
  'Granular Synthesis Frozen Vocal Textures',
  'Slow Pad Sweeps Up',
  'Cinematic Orchestral Hits',
  'Violin Chamber Ensemble',
  'Fanfare French Horn',
  'Retro Synthwave Analog Lead',
  'Ambient Pad Synthesizer',
  'Bowed Vibraphone Sustained Metallic Ringing',
  'Classical Cello',
  'Delicate Vintage Music Box',
  'Bluegrass Picked Banjo',
  'Gentle Microtonal Flutes',
  'Latin Mallet Marimba',
  'Fingerpicked Acoustic Guitar',
  'Chinese Guzheng',
  'Orchestral Sustained Oboe',
  'Nylon String Classical Guitar'`;

/**
 * The second half of the first migration. The engine numbers unnamed checks over several columns
 * as it meets them: `jam_settings_check` is the preset rule, `jam_settings_check1` the MIDI rule.
 */
export const INSTRUMENT_TABLES = `
CREATE TABLE jam_settings (
  ${SETTINGS_HEAD},
  ${MODE},
  ${PROMPT_TEXT},
  preset_index INTEGER NOT NULL ${presetSlotRule("preset_index")},
  ${SAMPLING},
  ${between("note_strength", 0, 5)},
  ${between("style_strength", 0, 5)},
  ${between("drum_strength", 0, 5)},
  ${OUTPUT},
  auto_strum_enabled BOOLEAN NOT NULL,
  ${midiInputColumns("'computer', 'midi', 'off'")},
  ${TIMESTAMPS}
);
INSERT INTO jam_settings (
  id, selected_model_id, mode, prompt_text, preset_index, temperature, top_k,
  note_strength, style_strength, drum_strength, volume_db, buffer_frames, drumless,
  auto_strum_enabled, midi_input_mode
) VALUES (
  1, 'magenta-realtime-2-small', 'jam', 'Dreamy Ambient Pads', 0, 1.1, 50,
  2.4, 1.6, 4, 0, 4096, false,
  true, 'computer'
);

CREATE TABLE jam_preset_overrides (
  ${MODE},
  slot_index INTEGER NOT NULL ${presetSlotRule("slot_index")},
  ${PROMPT_TEXT},
  updated_at TIMESTAMPTZ NOT NULL DEFAULT now(),
  PRIMARY KEY (mode, slot_index)
);

CREATE TABLE collider_settings (
  ${SETTINGS_HEAD},
  ${SAMPLING},
  ${OUTPUT},
  ${between("physics_speed", 0, 0.5)},
  collisions_enabled BOOLEAN NOT NULL,
  ${LISTENER},
  ${midiInputColumns("'midi', 'off'")},
  ${TIMESTAMPS}
);
INSERT INTO collider_settings (
  id, selected_model_id, temperature, top_k, volume_db, buffer_frames, drumless,
  physics_speed, collisions_enabled, listener_x, listener_y, midi_input_mode
) VALUES (
  1, 'magenta-realtime-2-small', 1.1, 50, 0, 4096, false,
  0.125, true, 0.5, 0.5, 'off'
);

CREATE TABLE collider_prompt_nodes (
  ${NODE_HEAD},
  ${NODE_LOOK},
  ${TIMESTAMPS}
);
INSERT INTO collider_prompt_nodes (sort_order, prompt_text, x, y, color_index)
SELECT sort_order, prompt_text, x, y, sort_order
FROM (VALUES (0, 0.5, 0.2), (1, 0.76, 0.65), (2, 0.24, 0.65)) AS places (sort_order, x, y)
JOIN (
  SELECT row_number() OVER (ORDER BY random()) - 1 AS sort_order, prompt_text
  FROM unnest(ARRAY[${COLLIDER_SUGGESTIONS}]) AS prompt_text
) AS shuffled USING (sort_order);

CREATE TABLE vorel_settings (
  ${SETTINGS_HEAD},
  ${MODE},
  mix_mode TEXT NOT NULL CHECK (mix_mode IN ('list', 'surface')),
  ${SAMPLING},
  ${between("prompt_strength", 0, 5)},
  ${between("note_strength", 0, 5)},
  ${between("drum_strength", 0, 5)},
  ${OUTPUT},
  midi_gate_enabled BOOLEAN NOT NULL,
  auto_strum_enabled BOOLEAN NOT NULL,
  ${LISTENER},
  ${midiInputColumns("'computer', 'midi', 'off'")},
  ${TIMESTAMPS}
);
INSERT INTO vorel_settings (
  id, selected_model_id, mode, mix_mode, temperature, top_k,
  prompt_strength, note_strength, drum_strength, volume_db, buffer_frames, drumless,
  midi_gate_enabled, auto_strum_enabled, listener_x, listener_y, midi_input_mode
) VALUES (
  1, 'magenta-realtime-2-small', 'jam', 'list', 1.1, 50,
  1.6, 2.4, 4, 0, 4096, false,
  false, true, 0.5, 0.5, 'computer'
);

CREATE TABLE vorel_prompt_nodes (
  ${NODE_HEAD},
  ${between("weight", 0, 1)},
  ${NODE_LOOK},
  ${TIMESTAMPS}
);
INSERT INTO vorel_prompt_nodes (sort_order, prompt_text, weight, x, y, color_index) VALUES
  (0, 'Dreamy Ambient Pads', 0.5, 0.2, 0.2, 0),
  (1, 'Jazz Piano Trio', 0.5, 0.8, 0.2, 1);
`;
