/*
 * Lets Tone variations and presets be of type 'alarm' by swapping the type and duration checks on
 * both tables.
 */
import { replaceCheck } from "./fragments";
import type { Migration } from "./migration";

const IS_TONE_TYPE = "generation_type IN ('ringtone', 'alarm')";

/**
 * The lower bound depends on the type: 3 seconds fits a ringtone but not an alarm, and 31 fits
 * neither.
 */
const TYPE_FITS_DURATION = `
  (generation_type = 'ringtone' AND duration_seconds BETWEEN 1 AND 30)
  OR (generation_type = 'alarm' AND duration_seconds BETWEEN 5 AND 30)`;

export const alarmTones: Migration = {
  id: "013_alarm_tones",
  description: "Add Alarm as a registry-driven Tone type with typed duration constraints",
  sql: `
${replaceCheck("tone_variations", "generation_type", IS_TONE_TYPE)}
${replaceCheck("tone_variations", "duration_seconds", TYPE_FITS_DURATION)}

${replaceCheck("tone_presets", "generation_type", IS_TONE_TYPE)}
${replaceCheck("tone_presets", "duration_seconds", TYPE_FITS_DURATION)}
`,
};
