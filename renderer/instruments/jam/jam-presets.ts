import { JAM_FACTORY_PROMPTS } from "../../../shared/instruments/factory-prompts";
import type { JamPresetOverride } from "../../../shared/instruments/instrument-settings";
import type { LiveMode } from "../../../shared/instruments/live-controls";

export function factoryPresetPrompts(mode: LiveMode): readonly string[] {
  return JAM_FACTORY_PROMPTS[mode];
}

export function presetPromptsWithOverrides(mode: LiveMode, overrides: JamPresetOverride[]) {
  return factoryPresetPrompts(mode).map(
    (factoryText, slot) =>
      overrides.findLast((it) => it.mode === mode && it.slot === slot)?.promptText ?? factoryText,
  );
}
