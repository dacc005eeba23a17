/*
 * Binds the shared settings and surface store builders to Vorel's tables and passes on the
 * functions that come out. Both builders get the same title and error class through `vorel`. The
 * surface store takes the settings table beside its own node table, so settings and prompts hang
 * together.
 */
import type {
  VorelPromptNode,
  VorelSettingsView,
} from "../../shared/instruments/instrument-settings";
import { vorelPromptNodes, vorelSettings } from "../db/tables/instruments";
import { createSettingsStore, createSurfaceStore, storeChecks } from "./instrument-stores";
import { VorelError } from "./vorel-errors";

const vorel = { title: "Vorel", StoreError: VorelError };
const check = storeChecks(VorelError);

export const { get: getVorelSettings, update: updateVorelSettings } =
  createSettingsStore<VorelSettingsView>({
    ...vorel,
    table: vorelSettings,
    fields: {
      selectedModelId: check.modelId,
      mode: check.mode,
      mixMode: check.mixMode,
      temperature: check.temperature,
      topK: check.topK,
      promptStrength: check.promptStrength,
      noteStrength: check.noteStrength,
      drumStrength: check.drumStrength,
      volumeDb: check.volumeDb,
      bufferFrames: check.bufferFrames,
      drumless: check.requireBoolean,
      midiGateEnabled: check.requireBoolean,
      autoStrumEnabled: check.requireBoolean,
      midiInputMode: check.midiInputMode,
      selectedMidiSourceId: check.midiSourceId,
    },
  });

/**
 * A minimum of 0 makes an empty surface a valid one, which is why the count text names only an
 * upper bound. Each node adds a `weight` to what the builder handles, checked by the same set of
 * checks as the settings.
 */
export const { get: getVorelSurface, put: putVorelSurface } = createSurfaceStore<VorelPromptNode>({
  ...vorel,
  settingsTable: vorelSettings,
  nodeTable: vorelPromptNodes,
  ownFields: { weight: check.unit },
  minimumPrompts: 0,
  texts: {
    promptCount: "at most 6",
    noSettings: "Vorel surface is unavailable",
    brokenSurface: "Vorel surface is invalid",
  },
});
