import { and, asc, eq } from "drizzle-orm";
import { hasExactKeys, isIntegerBetween } from "../../shared/guards";
import {
  type JamPresetOverride,
  type JamSettingsBundle,
  type JamSettingsView,
  jamPresetMaximumSlot,
} from "../../shared/instruments/instrument-settings";
import type { LiveMode } from "../../shared/instruments/live-controls";
import { MAX_LIVE_PROMPT_LENGTH } from "../../shared/instruments/live-prompts";
import { getDb } from "../db/database";
import { jamSettings, jamPresetOverrides as overrides } from "../db/tables/instruments";
import { ServiceError } from "../frame/service-error";
import { createSettingsStore, storeChecks } from "./instrument-stores";

export class JamSettingsError extends ServiceError {
  override name = "JamSettingsError";
}

const check = storeChecks(JamSettingsError);

const { get: getJamSettings, update } = createSettingsStore<JamSettingsView>({
  title: "Jam",
  StoreError: JamSettingsError,
  table: jamSettings,
  fields: {
    selectedModelId: check.modelId,
    mode: check.mode,
    promptText: jamPromptText,
    // Its range depends on the mode, so `checkResult` judges it.
    presetIndex: (_field, value) => value as number,
    temperature: check.temperature,
    topK: check.topK,
    noteStrength: check.noteStrength,
    promptStrength: check.promptStrength,
    drumStrength: check.drumStrength,
    volumeDb: check.volumeDb,
    bufferFrames: check.bufferFrames,
    drumless: check.requireBoolean,
    autoStrumEnabled: check.requireBoolean,
    midiInputMode: check.midiInputMode,
    selectedMidiSourceId: check.midiSourceId,
  },
  columns: { promptStrength: "styleStrength" },
  checkResult: ({ presetIndex, mode }) => presetSlot("presetIndex", presetIndex, mode),
});

export const updateJamSettings = update;

export async function getJamSettingsBundle(): Promise<JamSettingsBundle> {
  const [settings, presetOverrides] = await Promise.all([
    getJamSettings(),
    listJamPresetOverrides(),
  ]);
  return { settings, presetOverrides };
}

/** `modeText` and `slotText` come from the route as they are. */
export async function putJamPresetOverride(
  modeText: unknown,
  slotText: unknown,
  body: unknown,
): Promise<JamPresetOverride> {
  const { mode, slot } = parsePresetPlace(modeText, slotText);
  const fields = check.requireRecord("preset override", body);
  if (!hasExactKeys(fields, ["promptText"]))
    throw check.invalid("preset override must contain only promptText");

  const text = {
    promptText: jamPromptText("promptText", fields.promptText),
    updatedAt: new Date(),
  };
  await getDb()
    .insert(overrides)
    .values({ mode, slotIndex: slot, ...text })
    .onConflictDoUpdate({ target: [overrides.mode, overrides.slotIndex], set: text });
  return { mode, slot, promptText: text.promptText };
}

/** False when the slot had its factory prompt already. */
export async function deleteJamPresetOverride(modeText: unknown, slotText: unknown) {
  const { mode, slot } = parsePresetPlace(modeText, slotText);
  const deleted = await getDb()
    .delete(overrides)
    .where(and(eq(overrides.mode, mode), eq(overrides.slotIndex, slot)))
    .returning();
  return deleted.length > 0;
}

function listJamPresetOverrides(): Promise<JamPresetOverride[]> {
  return getDb()
    .select({ mode: overrides.mode, slot: overrides.slotIndex, promptText: overrides.promptText })
    .from(overrides)
    .orderBy(asc(overrides.mode), asc(overrides.slotIndex));
}

function parsePresetPlace(modeText: unknown, slotText: unknown) {
  const mode = check.mode("mode", modeText);
  const isNumber = typeof slotText === "string" && /^(0|[1-9]\d?)$/.test(slotText);
  return { mode, slot: presetSlot("slot", isNumber ? Number(slotText) : undefined, mode) };
}

function presetSlot(field: string, value: unknown, mode: LiveMode) {
  const maximum = jamPresetMaximumSlot(mode);
  if (isIntegerBetween(value, 0, maximum)) return value;
  throw check.invalid(`${field} must be an integer between 0 and ${maximum} for ${mode} mode`);
}

/** Unlike the engine's rule this one takes line breaks, and counts an emoji as two. */
function jamPromptText(field: string, value: unknown) {
  const text = check.requireString(field, value).trim();
  // The one character that the database can't hold.
  if (text.includes("\0")) throw check.invalid(`${field} must not contain control characters`);
  if (isIntegerBetween(text.length, 1, MAX_LIVE_PROMPT_LENGTH)) return text;
  throw check.invalid(`${field} must contain between 1 and ${MAX_LIVE_PROMPT_LENGTH} characters`);
}
