/*
 * Turns live operations into requests through a function the caller injects. Apart from `request`
 * itself, the methods share one helper that builds the path and unwraps the session from the
 * answer, so callers get a session or null. Nothing is kept between calls and nothing is retried:
 * a rejected request reaches the caller as it is.
 */
import type { LiveTransport } from "../../../shared/instruments/live-controls";
import type {
  AudioPromptClearRequest,
  AudioPromptRequest,
  BlendWeightsRequest,
  LiveStartRequest,
  LiveUpdateRequest,
  NoteSnapshot,
  PromptRosterRequest,
} from "../../../shared/instruments/live-requests";
import type { LiveSession, LiveSessionAnswer } from "../../../shared/instruments/live-session";

export type ApiRequest = <Answer>(method: string, path: string, body?: unknown) => Promise<Answer>;

export type LiveClient = ReturnType<typeof liveClient>;

/** The live routes. Each answers the session as the host has it afterwards, if there is one. */
export function liveClient(request: ApiRequest) {
  async function ask(method: string, segments: string[], body?: unknown) {
    // Segments are encoded one by one, so a slash inside an id can't add a level: "a/b" becomes
    // "a%2Fb". With no segments the base path stands alone.
    const path = ["/api/inference/live", ...segments.map(encodeURIComponent)].join("/");
    return (await request<LiveSessionAnswer<LiveSession | null>>(method, path, body)).session;
  }

  return {
    /** For the instruments' other routes. */
    request,
    status: () => ask("GET", []),
    start: (body: LiveStartRequest) => ask("POST", [], body),
    // Names no id, unlike `stop`, because after a start that failed the caller may have none to
    // name.
    cleanupFailedStart: () => ask("DELETE", []),
    stop: (id: string) => ask("DELETE", [id]),
    update: (id: string, body: LiveUpdateRequest) => ask("PATCH", [id], body),
    setTransport: (id: string, transport: LiveTransport) =>
      ask("POST", [id, transport === "playing" ? "play" : "pause"]),
    reset: (id: string) => ask("POST", [id, "reset"]),
    setNotes: (id: string, body: NoteSnapshot) => ask("PUT", [id, "notes"], body),
    setMidiSource: (id: string, sourceId: string | null) =>
      ask("PUT", [id, "midi-source"], { sourceId }),
    setRoster: (id: string, body: PromptRosterRequest) => ask("PUT", [id, "prompt-roster"], body),
    setWeights: (id: string, body: BlendWeightsRequest) => ask("PUT", [id, "blend-weights"], body),
    loadAudio: (id: string, body: AudioPromptRequest | { selectionToken: string }) =>
      ask("POST", [id, "audio-prompt"], body),
    clearAudio: (id: string, body?: AudioPromptClearRequest) =>
      ask("DELETE", [id, "audio-prompt"], body),
  };
}
