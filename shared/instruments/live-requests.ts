// The bodies of the routes below `/api/inference/live`. Each takes exactly these fields.
import type {
  LiveControls,
  LiveMode,
  LiveModelId,
  LiveTransport,
  VorelLiveControls,
  VorelMixMode,
} from "./live-controls";
import type { BlendInstrumentId, LiveWeights } from "./live-session";

/** One entry of a roster. A start takes text entries only. */
export type LivePrompt =
  { id: string; kind: "text"; text: string } | { id: string; kind: "audio"; label?: string };

/** `POST /` */
export type LiveStartRequest = JamStartRequest | ColliderStartRequest | VorelStartRequest;

export interface JamStartRequest extends StartBase {
  instrumentId: "jam";
  mode: LiveMode;
  prompt: string;
  controls: Partial<LiveControls>;
}

export interface ColliderStartRequest extends StartBase, RosterChange {
  instrumentId: "collider";
  controls: Partial<LiveControls>;
}

export interface VorelStartRequest extends StartBase, RosterChange {
  instrumentId: "vorel";
  mode: LiveMode;
  mixMode: VorelMixMode;
  controls: Partial<VorelLiveControls>;
}

interface StartBase {
  modelId: LiveModelId;
  transport: LiveTransport;
}

/** Both revisions must be newer than the session's. */
export interface RosterChange {
  promptRevision: number;
  blendRevision: number;
  prompts: LivePrompt[];
  weights: LiveWeights;
}

/** `PATCH /:sessionId`, with at least one field. */
export interface LiveUpdateRequest {
  /** Jam only. */
  prompt?: string;
  /** `midiGateEnabled` is Vorel's only. */
  controls?: Partial<VorelLiveControls>;
  /** Jam and Vorel. */
  mode?: LiveMode;
  /** Vorel only. */
  mixMode?: VorelMixMode;
}

/** `PUT /:sessionId/prompt-roster`, where the prompt revision is called `revision`. */
export interface PromptRosterRequest extends Omit<RosterChange, "promptRevision"> {
  instrumentId: BlendInstrumentId;
  revision: number;
}

/** `PUT /:sessionId/blend-weights`. Here `promptRevision` is the session's own. */
export interface BlendWeightsRequest extends Omit<RosterChange, "prompts"> {
  instrumentId: BlendInstrumentId;
}

/** `PUT /:sessionId/notes`: every note that is held now. */
export interface NoteSnapshot {
  sequence: number;
  notes: number[];
}

/** `DELETE /:sessionId/audio-prompt`. Jam sends no body. */
export interface AudioPromptClearRequest extends RosterChange {
  instrumentId: BlendInstrumentId;
  promptId: string;
}

/** `POST /:sessionId/audio-prompt`. Jam sends the token alone. */
export interface AudioPromptRequest extends AudioPromptClearRequest {
  selectionToken: string;
}
