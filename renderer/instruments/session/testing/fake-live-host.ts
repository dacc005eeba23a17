/*
 * Plays the host for controller tests, in memory. A mounted controller's requests pass through one
 * function, which records them, looks for a trouble scripted for the route, and otherwise applies
 * them to the session or the stores. Answers are clones, so a page can't alter the host's state
 * through them, and refusals use the API client's own error type. Time is faked from construction
 * on, so a test has to move it with `pass` before timers fire.
 */
import { onTestFinished, vi } from "vitest";
import type { ElectronApi } from "../../../../shared/bridge";
import {
  COLLIDER_DEFAULT_SETTINGS,
  JAM_DEFAULT_SETTINGS,
  type JamPresetOverride,
  jamPresetMaximumSlot,
  type PromptNode,
  type PromptSurface,
  VOREL_DEFAULT_SETTINGS,
} from "../../../../shared/instruments/instrument-settings";
import { LIVE_MODEL_IDS } from "../../../../shared/instruments/live-controls";
import { normalizeRealtimePromptText } from "../../../../shared/instruments/live-prompts";
import type {
  JamStartRequest,
  LivePrompt,
  NoteSnapshot,
  RosterChange,
} from "../../../../shared/instruments/live-requests";
import type {
  JamLiveSession,
  LiveSession,
  MidiSourceInfo,
  VorelLiveSession,
} from "../../../../shared/instruments/live-session";
import { BANK_SLOTS } from "../../../../shared/instruments/vorel-banks";
import { ApiError } from "../../../api/api-client";
import { heldAnswer } from "../../../api/testing/fake-host";
import type { PageEnvironment } from "../instrument";

export const [SMALL, BASE] = LIVE_MODEL_IDS;

/**
 * Has the fields of both session kinds, so one object can serve any instrument; `instrumentId` is
 * widened to match.
 */
type FakeSession = Omit<JamLiveSession & Omit<VorelLiveSession, "instrumentId">, "instrumentId"> &
  Pick<LiveSession, "instrumentId">;

/** Every field that any request has. */
type Body = Omit<JamStartRequest, "instrumentId"> &
  RosterChange &
  NoteSnapshot & { revision?: number; promptId?: string; sourceId: string | null };

interface Trouble {
  route: string;
  times: number;
  /**
   * Gets the route's effect as a function, and so decides whether it happens before the failure,
   * before a late answer, or not at all.
   */
  strike(apply: () => unknown): unknown;
}

/** Lets the clock run, and everything be answered that falls due. */
export function pass(milliseconds = 0) {
  // Even zero milliseconds is useful: the async variant also lets pending promise callbacks run.
  return vi.advanceTimersByTimeAsync(milliseconds);
}

/**
 * The stores and the live routes, as strict about revisions and sequences as the real ones, on a
 * stopped clock. Routes are named without their prefixes: "POST live", "PUT notes", "PATCH settings".
 */
export class FakeLiveHost {
  session: FakeSession | null = null;
  installed: string[] = [...LIVE_MODEL_IDS];
  midiSources: MidiSourceInfo[] = [];
  isVisible = true;
  overrides: JamPresetOverride[] = [];
  /**
   * Cloned deeply, so a test that changes nested settings leaves the shared defaults alone for the
   * next one.
   */
  readonly settings = structuredClone({
    jam: { ...JAM_DEFAULT_SETTINGS },
    collider: { ...COLLIDER_DEFAULT_SETTINGS },
    vorel: { ...VOREL_DEFAULT_SETTINGS },
  });
  surface: PromptSurface = surfaceOf("Strings", "Drums");
  readonly requests: { route: string; body: unknown }[] = [];

  #troubles: Trouble[] = [];
  /**
   * Below zero, so that a session's first snapshot may have sequence 0.
   */
  #sequence = -1;
  #sessionCount = 0;
  #isClosing = false;
  #flush: () => unknown = () => {};
  #closeAborted = () => {};

  constructor() {
    // The cleanup hook belongs to the running test, so a host has to be constructed inside one.
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
  }

  /** A controller on this host, mounted. */
  mount<Controller extends { session: { mount(): () => void } }>(
    Kind: new (environment: PageEnvironment) => Controller,
  ) {
    const page = new Kind({
      request: (method, path, body) => this.#request(method, path, body as Body) as never,
      bridge: this.#bridge(),
      isVisible: () => this.isVisible,
    });
    return Object.assign(page, { unmount: page.session.mount() });
  }

  async open<Controller extends { session: { mount(): () => void } }>(
    Kind: new (environment: PageEnvironment) => Controller,
  ) {
    const page = this.mount(Kind);
    await pass();
    return page;
  }

  /** Asks the page to flush, and answers whether it did. */
  async askToClose() {
    // Set before the flush runs, so live requests made by the flush are already refused, while the
    // stores still accept writes.
    this.#isClosing = true;
    return Promise.resolve(this.#flush()).then(
      () => true,
      () => false,
    );
  }

  abortClose() {
    this.#isClosing = false;
    this.#closeAborted();
    return pass();
  }

  refuse(route: string, { times = Number.POSITIVE_INFINITY, code = "refused" } = {}) {
    // Without `times` the refusal lasts until `heal`, since counting down from infinity stays
    // infinite.
    this.#troubles.push({ route, times, strike: () => refuse(code, `No ${route}.`) });
  }

  /** The next request is applied, and its answer never arrives. */
  loseAnswer(route: string) {
    // The state changes although the page sees a network error, which is the case that forces it
    // to ask for the status.
    const strike = (apply: () => unknown) => {
      apply();
      throw new TypeError("Failed to fetch");
    };
    this.#troubles.push({ route, times: 1, strike });
  }

  /** The next request is applied at once, and answered when the returned function is called. */
  holdAnswer(route: string) {
    const held = heldAnswer<void>();
    const strike = (apply: () => unknown) => {
      // The answer is cloned here, so it shows the state at the time of the request even if the
      // session changes before it is released.
      const answer = apply();
      return held.wait().then(() => answer);
    };
    this.#troubles.push({ route, times: 1, strike });
    return () => {
      held.give();
      return pass();
    };
  }

  heal() {
    this.#troubles = [];
  }

  sentTo(route: string) {
    return this.requests.filter((it) => it.route === route).map(({ body }) => body as Body);
  }

  /** The texts and file names that are heard. */
  get roster() {
    return this.session?.prompts.map(({ label }) => label);
  }

  /** As another page would have left it. */
  startSession(request: object) {
    const body = { modelId: SMALL, transport: "paused", controls: {}, ...request } as Body;
    // One session at a time: a second start is refused and leaves the first untouched.
    if (this.session) refuse("live_inference_busy");
    if (body.prompt !== undefined && !normalizeRealtimePromptText(body.prompt))
      refuse("validation");
    // Sequences count per session, so a new one may begin at 0 again.
    this.#sequence = -1;
    this.session = {
      ...body,
      id: `session-${++this.#sessionCount}`,
      status: "running",
      activeNotes: [],
      selectedMidiSourceId: null,
      promptTelemetry: { kind: "text", status: "ready", revision: 0 },
      prompts: (body.prompts ?? []).map(promptState),
    } as unknown as FakeSession;
    return this.session;
  }

  #bridge(): Partial<ElectronApi> {
    const pick = async () => ({ selectionToken: "token", displayName: "loop.wav" });
    const onFlush = (flush: () => unknown) => {
      // The three instruments share this one slot, so the page that subscribed last is the one
      // asked to flush.
      this.#flush = flush;
      return () => {};
    };
    const onAborted = (callback: () => void) => {
      this.#closeAborted = callback;
      return () => {};
    };
    return {
      selectJamAudioPrompt: pick,
      selectColliderAudioPrompt: pick,
      selectVorelAudioPrompt: pick,
      onJamFlushBeforeClose: onFlush,
      onColliderFlushBeforeClose: onFlush,
      onVorelFlushBeforeClose: onFlush,
      onJamCloseAborted: onAborted,
      onColliderCloseAborted: onAborted,
      onVorelCloseAborted: onAborted,
    };
  }

  async #request(method: string, path: string, body: Body) {
    const [, , area, owner, ...rest] = path.split("/");
    const [sessionId, operation = sessionId ? "session" : "live"] = rest;
    // "/api/inference/live/session-1/notes" with PUT becomes "PUT notes"; with the id alone the
    // operation is "session", and without one "live". Other areas use what follows the owner, or
    // the area's name if nothing does.
    const route = `${method} ${area === "inference" ? operation : rest.join("/") || area}`;
    // Copied at once, so the record keeps what was sent even if the page changes the object later.
    this.requests.push({ route, body: structuredClone(body) });

    const apply = () => {
      if (area !== "inference") return structuredClone(this.#store(route, owner as "jam", body));
      if (this.#isClosing) refuse("live_inference_closing", "Live inference is closing");
      // A request for an earlier session fails here, before it can touch the present one.
      if (sessionId && sessionId !== this.session?.id) refuse("session_not_found");
      this.#play(route, body);
      const { session, midiSources } = this;
      // The MIDI sources are added at answer time, so a test can plug one in or out while a
      // session runs.
      return structuredClone({ session: session && { ...session, midiSources } });
    };
    // Troubles on one route are used up in the order they were added: after a refusal for two
    // times, a lost answer strikes the third request. Other routes don't count down.
    const trouble = this.#troubles.find((it) => it.route === route && it.times-- > 0);
    return trouble ? trouble.strike(apply) : apply();
  }

  #store(route: string, instrument: "jam", body: object) {
    const settings = this.settings[instrument];
    // Occupancy isn't stored: all slots are occupied in the answer to a save, and free in other
    // answers.
    const banks = BANK_SLOTS.map((slot) => ({ slot, occupied: route.endsWith("save") }));
    if (route === "PATCH settings") {
      // Checks the settings as they would be after the patch, so a new mode is tested against the
      // old preset too. A refusal comes before anything is assigned.
      const { mode, presetIndex } = { ...settings, ...body };
      if (presetIndex > jamPresetMaximumSlot(mode)) refuse("validation");
      Object.assign(settings, body);
    }
    if (route === "PUT surface") this.surface = body as PromptSurface;
    if (route === "POST surface/reset") this.surface = surfaceOf("Harp", "Horns", "Koto");
    // One answer holds the fields of all store routes, and a page reads those it needs. `bank` is
    // indexed by the first digit in the route, and is undefined without one.
    return {
      models: this.installed.map((id) => ({
        id,
        installed: true,
        installState: "installed",
        compatibility: { compatible: true },
      })),
      settings,
      presetOverrides: this.overrides,
      surface: this.surface,
      banks,
      bank: banks[Number(route.match(/\d/)?.[0])],
    };
  }

  /**
   * Changes the session in place. A route that matches no branch, such as "GET live", changes
   * nothing and simply gets the session as its answer.
   */
  #play(route: string, body: Body) {
    if (route === "POST live") return void this.startSession(body);
    const live = this.session;
    if (!live) return;
    // The cleanup of a failed start names no session, so it is refused while one exists.
    if (route === "DELETE live") refuse("live_inference_busy");
    else if (route === "DELETE session") this.session = null;
    else if (route === "POST play") live.transport = "playing";
    else if (route === "POST pause") live.transport = "paused";
    else if (route === "PUT midi-source") live.selectedMidiSourceId = body.sourceId;
    else if (route === "PATCH session") {
      if (body.prompt !== undefined && !normalizeRealtimePromptText(body.prompt))
        refuse("validation");
      // Controls are merged by field, so a patch with just `topK` keeps the others; the remaining
      // fields are replaced whole.
      Object.assign(live, body, { controls: { ...live.controls, ...body.controls } });
    } else if (route === "PUT notes") {
      // A repeated sequence is refused as well as an older one.
      if (body.sequence <= this.#sequence) refuse("stale_note_sequence");
      this.#sequence = body.sequence;
      live.activeNotes = body.notes;
    } else if (body?.weights) changeMix(live, body);
    else if (route.endsWith("audio-prompt")) live.promptTelemetry.kind = body ? "audio" : "text";
  }
}

export function surfaceOf(...texts: string[]): PromptSurface {
  // Ids derive from the texts, so equal texts would share an id. Nodes stand side by side, at x
  // 0.2, 0.3, 0.4 and so on.
  const prompts = texts.map((promptText, order): PromptNode & { weight: number } => ({
    id: promptText.toLowerCase(),
    order,
    promptText,
    x: 0.2 + 0.1 * order,
    y: 0.2,
    colorIndex: order,
    weight: 1,
  }));
  return { listener: { x: 0.5, y: 0.5 }, prompts };
}

function changeMix(live: FakeSession, body: Body) {
  const { prompts, weights, blendRevision, revision: promptRevision = body.promptRevision } = body;
  // With the session at prompt revision 3 and blend revision 7, new weights need blend 8 or more
  // and prompt exactly 3, while a new roster needs prompt 4 or more.
  if (blendRevision <= live.blendRevision) refuse("stale_blend_revision");
  if (!prompts && promptRevision !== live.promptRevision) refuse("prompt_revision_mismatch");
  if (prompts && promptRevision <= live.promptRevision) refuse("stale_prompt_revision");
  const roster = prompts?.map(promptState) ?? live.prompts;
  // An audio prompt counts as loaded if this request brings it or the session already has its id.
  const isLoaded = (id: string) => id === body.promptId || live.prompts.some((it) => it.id === id);
  if (roster.some(({ id, kind }) => kind === "audio" && !isLoaded(id))) {
    refuse("audio_prompt_not_loaded");
  }
  // Compared as sorted lists, so order doesn't matter, but a missing or surplus weight is refused.
  if (`${roster.map(({ id }) => id).sort()}` !== `${Object.keys(weights).sort()}`) {
    refuse("validation");
  }
  // Assigned after all the checks, so a refused request leaves the old mix complete.
  Object.assign(live, { prompts: roster, weights, promptRevision, blendRevision });
}

function promptState(prompt: LivePrompt) {
  const label = prompt.kind === "text" ? prompt.text : prompt.label;
  return { id: prompt.id, kind: prompt.kind, status: "ready", label };
}

function refuse(code: string, error = code): never {
  // All refusals share status 409, so tests tell them apart by `code`.
  throw new ApiError(409, { error, code });
}
