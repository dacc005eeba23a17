import type {
  LiveControls,
  LiveMode,
  LiveModelId,
  LiveTransport,
  VorelLiveControls,
  VorelMixMode,
} from "./live-controls";

/** The one live session, as every route below `/api/inference/live` answers it. */
export type LiveSession = JamLiveSession | ColliderLiveSession | VorelLiveSession;

/** The instruments that blend a roster of prompts. */
export type BlendLiveSession = ColliderLiveSession | VorelLiveSession;
export type BlendInstrumentId = BlendLiveSession["instrumentId"];

export interface LiveSessionAnswer<Session extends LiveSession | null = LiveSession> {
  session: Session;
}

export interface JamLiveSession extends LiveSessionBase {
  instrumentId: "jam";
  mode: LiveMode;
  prompt: string;
  controls: LiveControls;
  /** Always that of `promptTelemetry`. */
  promptStatus: LivePromptStatus;
  promptTelemetry: PromptTelemetry;
}

export interface ColliderLiveSession extends LiveSessionBase, LiveRoster {
  instrumentId: "collider";
  controls: LiveControls;
}

export interface VorelLiveSession extends LiveSessionBase, LiveRoster {
  instrumentId: "vorel";
  mode: LiveMode;
  mixMode: VorelMixMode;
  controls: VorelLiveControls;
}

/** What the helper measures is absent until its first status has been read. */
interface LiveSessionBase extends Partial<LiveOutput> {
  id: string;
  modelId: LiveModelId;
  transport: LiveTransport;
  /** "failed" while the session is torn down, or after a stop that could not be confirmed. */
  status: "running" | "failed";
  startedAt: string;
  updatedAt: string;
  /** Ascending. */
  activeNotes: number[];
  midiSources: MidiSourceInfo[];
  selectedMidiSourceId: string | null;
}

export interface LiveOutput {
  sampleRate: 48000;
  channels: 2;
  outputDevice: string | null;
  metrics: LiveMetrics;
  audioLevels: AudioLevels;
}

export interface LiveRoster {
  promptRevision: number;
  blendRevision: number;
  /** In slot order. */
  prompts: LivePromptState[];
  weights: LiveWeights;
}

/** From a prompt's id to its weight, 0 to 1. */
export type LiveWeights = Record<string, number>;

export interface LiveMetrics {
  transformerMs: number;
  totalMs: number;
  bufferAvailable: number;
  bufferCapacity: number;
  droppedFrames: number;
}

/** Peaks, 0 to 1. */
interface AudioLevels {
  left: number;
  right: number;
}

export interface MidiSourceInfo {
  id: string;
  name: string;
  connected: boolean;
}

export const LIVE_PROMPT_KINDS = ["text", "audio"] as const;
export type LivePromptKind = (typeof LIVE_PROMPT_KINDS)[number];

export const LIVE_PROMPT_STATUSES = ["ready", "processing", "error"] as const;
export type LivePromptStatus = (typeof LIVE_PROMPT_STATUSES)[number];

export interface PromptTelemetry {
  kind: LivePromptKind;
  status: LivePromptStatus;
  revision: number;
  label?: string;
}

export interface LivePromptState extends PromptTelemetry {
  id: string;
  slot: number;
  /** A text entry's text, or an audio entry's file name. */
  label?: string;
}
