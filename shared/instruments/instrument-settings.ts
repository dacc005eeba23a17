// What the routes below `/api/instruments` store and answer.
import {
  DEFAULT_LIVE_CONTROLS,
  type LiveControls,
  type LiveMode,
  type LiveModelId,
  type VorelLiveControls,
  type VorelMixMode,
} from "./live-controls";

export const MIDI_INPUT_MODES = ["computer", "midi", "off"] as const;
export type MidiInputMode = (typeof MIDI_INPUT_MODES)[number];

/** Collider has no keyboard. */
export const COLLIDER_MIDI_INPUT_MODES = ["midi", "off"] as const;
type ColliderMidiInputMode = (typeof COLLIDER_MIDI_INPUT_MODES)[number];

interface SettingsBase<InputMode> {
  selectedModelId: LiveModelId;
  midiInputMode: InputMode;
  /** Null unless `midiInputMode` is "midi". */
  selectedMidiSourceId: string | null;
}

export interface JamSettingsView extends SettingsBase<MidiInputMode>, Omit<LiveControls, "muted"> {
  mode: LiveMode;
  promptText: string;
  presetIndex: number;
}

/** The user's own text in a factory preset's slot. */
export interface JamPresetOverride {
  mode: LiveMode;
  slot: number;
  promptText: string;
}

export interface JamSettingsBundle {
  settings: JamSettingsView;
  presetOverrides: JamPresetOverride[];
}

/** The page's lists of factory prompts and two checks of the database agree with these. */
export const JAM_FACTORY_PRESET_COUNTS = { jam: 39, solo: 28 } as const;

export function jamPresetMaximumSlot(mode: LiveMode): number {
  return JAM_FACTORY_PRESET_COUNTS[mode] - 1;
}

export interface ColliderSettingsView
  extends SettingsBase<ColliderMidiInputMode>,
    Pick<LiveControls, "temperature" | "topK" | "volumeDb" | "bufferFrames" | "drumless"> {
  physicsSpeed: number;
  collisionsEnabled: boolean;
}

export const PHYSICS_SPEED_RANGE = { min: 0, max: 0.5 } as const;

export interface VorelSettingsView
  extends SettingsBase<MidiInputMode>,
    Omit<VorelLiveControls, "muted"> {
  mode: LiveMode;
  mixMode: VorelMixMode;
}

const { muted: _, ...storedControls } = DEFAULT_LIVE_CONTROLS;
const { temperature, topK, volumeDb, bufferFrames, drumless } = storedControls;
const firstChoices = {
  selectedModelId: "magenta-realtime-2-small",
  selectedMidiSourceId: null,
} as const;

export const JAM_DEFAULT_SETTINGS: Readonly<JamSettingsView> = {
  ...firstChoices,
  ...storedControls,
  mode: "jam",
  promptText: "Dreamy Ambient Pads",
  presetIndex: 0,
  midiInputMode: "computer",
};

export const COLLIDER_DEFAULT_SETTINGS: Readonly<ColliderSettingsView> = {
  ...firstChoices,
  temperature,
  topK,
  volumeDb,
  bufferFrames,
  drumless,
  physicsSpeed: 0.125,
  collisionsEnabled: true,
  midiInputMode: "off",
};

export const VOREL_DEFAULT_SETTINGS: Readonly<VorelSettingsView> = {
  ...firstChoices,
  ...storedControls,
  mode: "jam",
  mixMode: "list",
  midiGateEnabled: false,
  midiInputMode: "computer",
};

/** Both from 0 to 1. */
export interface SurfacePoint {
  x: number;
  y: number;
}

export const MAX_COLOR_INDEX = 7;

export interface PromptNode extends SurfacePoint {
  id: string;
  /** 0, 1, 2 … without a gap. */
  order: number;
  promptText: string;
  colorIndex: number;
}

export interface VorelPromptNode extends PromptNode {
  weight: number;
}

/** Collider's has one to six prompts. Vorel's may be empty. */
export interface PromptSurface<Node extends PromptNode = PromptNode> {
  listener: SurfacePoint;
  prompts: Node[];
}
