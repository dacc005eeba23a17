// What the host and a live helper must agree on.
import type { LiveControls } from "./live-controls";

export const MAGENTA_LIVE_PROTOCOL_VERSION = 4;

/** A helper announces these, no more and no fewer. */
export const REQUIRED_CAPABILITIES = [
  "live-audio",
  "single-session",
  "hard-stop",
  "offline-models",
  "transport",
  "jam-controls",
  "note-snapshots",
  "core-midi",
  "audio-prompts",
  "active-notes",
  "stereo-meters",
  "multi-prompt-blend",
  "vorel-session",
  "multi-audio-prompts",
  "state-banks",
  "factory-reset",
  "midi-gate",
  "bounded-prefill",
  "cross-process-lease",
] as const;

export type HelperOperation =
  | "handshake"
  | "start"
  | "status"
  | "update"
  | "set_prompts"
  | "set_blend_weights"
  | "set_transport"
  | "set_notes"
  | "set_midi_source"
  | "set_audio_prompt"
  | "clear_audio_prompt"
  | "save_bank"
  | "load_bank"
  | "factory_reset"
  | "prefill"
  | "reset"
  | "shutdown";

/** The one line on the helper's standard input. */
export interface LiveHelperBootstrap {
  authToken: string;
  instanceId: string;
  parentPid: number;
  appVersion: string;
  protocolVersion: number;
  socketPath: string;
  pidPath: string;
  modelsRoot: string;
}

/** The controls under the model's own names. One shape serves all instruments. */
export interface HelperControls
  extends Omit<LiveControls, "promptStrength" | "noteStrength" | "drumStrength"> {
  cfgMusicCoCa: number;
  cfgNotes: number;
  cfgDrums: number;
  midiGateEnabled: boolean;
}

export interface HelperWeight {
  id: string;
  weight: number;
}
