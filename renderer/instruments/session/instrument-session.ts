import type { LiveModelId, LiveTransport } from "../../../shared/instruments/live-controls";
import type { LiveSession } from "../../../shared/instruments/live-session";
import type { ModelCatalogResponse } from "../../../shared/models";
import { apiErrorCode, errorText } from "../../api/api-client";
import { poll } from "../../api/polling";
import { ActionLock, ActionScope } from "./action-scope";
import type { Instrument, PageEnvironment } from "./instrument";
import { type LiveClient, liveClient } from "./live-client";
import {
  eligibleRealtimeModels,
  preferredRealtimeModel,
  type RealtimeModel,
} from "./realtime-models";

type Phase = "loading" | "ready" | "no-models" | "busy" | "error";

export type ActionStep = (scope: ActionScope) => Promise<unknown>;

/** What every instrument's view is drawn from. Levels, figures and revisions stay out of it. */
export type SessionState = ReturnType<InstrumentSession<LiveSession>["describe"]>;

/** The engine belongs to another instrument's session. */
class EngineTakenError extends Error {}

const POLL_MS = { visible: 50, hidden: 1000 };

/** A page's hold on the one live session: from the start, through polls and actions, to the close. */
export class InstrumentSession<Live extends LiveSession> {
  /** For requests outside an action. An action asks through its scope. */
  readonly api: LiveClient;

  #phase: Phase = "loading";
  #live: Live | null = null;
  #models: RealtimeModel[] = [];
  #error: { text: string; owner?: string } | null = null;
  /** Covers the error for as long as the polls fail, and no longer. */
  #pollError: string | null = null;
  #isMounted = false;
  #isClosing = false;
  #hasLoaded = false;

  readonly #lock = new ActionLock();
  /** Rises when an action is admitted or cut short: what was asked before that is stale. */
  #statusRevision = 0;
  /** The newest action that starts or stops a session. Only its own end clears `isUnfinished`. */
  #replacement = { isUnfinished: false, ended: Promise.resolve<unknown>(null) };

  readonly #listeners = new Set<() => void>();
  readonly #pollListeners = new Set<() => void>();
  #stopPolling: (() => void) | null = null;

  constructor(
    readonly instrument: Instrument<Live>,
    private readonly environment: PageEnvironment,
  ) {
    this.api = liveClient(environment.request);
  }

  get phase() {
    return this.#phase;
  }

  get live() {
    return this.#live;
  }

  get models() {
    return this.#models;
  }

  get busyAction() {
    return this.#lock.currentAction();
  }

  /** False before the stored values have arrived, while the window closes, and after the page. */
  get isOpen() {
    return this.#isMounted && this.#hasLoaded && !this.#isClosing;
  }

  get isIdle() {
    return this.isOpen && this.busyAction === null;
  }

  /** The session to which a change may be sent now. */
  get target() {
    return this.isOpen ? this.#live : null;
  }

  describe() {
    const live = this.#live;
    return {
      phase: this.#phase,
      error: (this.#phase === "ready" && this.#pollError) || (this.#error?.text ?? null),
      busyAction: this.busyAction,
      models: this.#models,
      session: live && {
        modelId: live.modelId,
        status: live.status,
        transport: live.transport,
        midiSources: live.midiSources,
        selectedMidiSourceId: live.selectedMidiSourceId,
      },
    };
  }

  /** Tells of every change, each poll included. */
  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** Tells of each poll that found the session. */
  onPoll(listener: () => void) {
    this.#pollListeners.add(listener);
  }

  notify() {
    this.#followPhaseWithPolling();
    for (const listener of this.#listeners) listener();
  }

  /** Answers the function that unmounts. A session can be mounted again after that. */
  mount() {
    this.#isMounted = true;
    const subscriptions = [
      this.instrument.onFlushRequest?.(() => this.flushBeforeClose()),
      this.instrument.onCloseAborted?.(() => this.#resumeAfterAbortedClose()),
    ];
    void this.initialize();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe?.();
      this.instrument.stopSending();
      this.instrument.stopSaving();
      this.#isMounted = false;
      this.#cutActionShort();
    };
  }

  /** Adopts the instrument's running session, or starts one. */
  initialize() {
    const { instrument } = this;
    const earlier = this.#replacement.ended;
    return this.replace("initialize", instrument.texts.couldNotStart, async (scope) => {
      this.#live = null;
      this.#error = null;
      this.#pollError = null;
      this.setPhase("loading");
      // A start that was cut short may still be on its way, and an edit may not be stored yet.
      await scope.wait(earlier);
      await scope.wait(instrument.flushStores());
      const [savedModelId, catalog, status] = await Promise.all([
        instrument.load(scope),
        scope.api.request<ModelCatalogResponse>("GET", "/api/models"),
        scope.api.status(),
      ]);
      this.#hasLoaded = true;
      this.#models = eligibleRealtimeModels(catalog);

      const running = await this.findRunning(scope, status);
      if (running) {
        this.take(running);
        await scope.wait(instrument.adopt(scope, running));
        return this.setPhase("ready");
      }
      const modelId = preferredRealtimeModel(this.#models, savedModelId);
      if (!modelId) return this.setPhase("no-models");
      if (modelId !== savedModelId) await scope.wait(instrument.keepModel(scope, modelId));
      await this.start(scope, modelId);
    });
  }

  /** Starts if a model was missing and is there now. A search in vain leaves the screen alone. */
  async lookForModel() {
    if (this.#phase !== "no-models") return;
    const catalog = await this.api
      .request<ModelCatalogResponse>("GET", "/api/models")
      .catch(() => null);
    const isFound = catalog !== null && eligibleRealtimeModels(catalog).length > 0;
    if (isFound && this.#phase === "no-models") await this.initialize();
  }

  /** The instrument's running session in a status. One that has failed is cleared away. */
  async findRunning(scope: ActionScope, status: LiveSession | null) {
    if (!status) return null;
    const own = this.own(status);
    if (!own) throw new EngineTakenError(this.instrument.texts.otherInstrument);
    if (own.status === "running") return own;
    const stop = await scope.attempt(scope.api.stop(own.id));
    if (stop.failed && apiErrorCode(stop.error) !== "session_not_found") throw stop.error;
    return null;
  }

  /** Starts a paused session from the page's state, unless there is nothing to play. */
  async start(scope: ActionScope, modelId: LiveModelId) {
    const request = this.instrument.startRequest(modelId);
    if (request) {
      await scope.api.cleanupFailedStart();
      const started = this.own(await scope.api.start(request));
      if (!started) throw new Error(this.instrument.texts.startNotConfirmed);
      this.take(started);
      await scope.wait(this.instrument.greet?.(scope, started));
    }
    this.setPhase("ready");
  }

  /** Runs an action, unless another one runs. Never rejects, and answers whether it went through. */
  async run(name: string, fallback: string, step: ActionStep) {
    const token = this.#isMounted && !this.#isClosing ? this.#lock.acquire(name) : null;
    if (!token) return false;
    this.#statusRevision++;
    this.notify();
    const isCurrent = () => this.#lock.owns(token);
    try {
      await step(new ActionScope(this.environment.request, isCurrent));
      return isCurrent();
    } catch (error) {
      if (!isCurrent()) return false;
      if (this.#phase === "loading" || this.#isKeptWaiting(error)) this.fail(error, fallback);
      else this.setError(errorText(error, fallback));
      return false;
    } finally {
      if (this.#lock.release(token)) this.notify();
    }
  }

  /** An action that starts or stops a session. If a close cuts it short, the page starts over. */
  replace(name: string, fallback: string, step: ActionStep) {
    return this.run(name, fallback, async (scope) => {
      const replacement = { isUnfinished: true, ended: Promise.resolve<unknown>(null) };
      this.#replacement = replacement;
      const work = step(scope);
      replacement.ended = work.catch(() => {});
      await scope.wait(replacement.ended);
      replacement.isUnfinished = false;
      await work;
    });
  }

  setTransport(transport: LiveTransport, prepare?: ActionStep) {
    const fallback = this.instrument.texts.couldNotChangeTransport;
    return this.#command("transport", fallback, prepare, (api, id) =>
      api.setTransport(id, transport),
    );
  }

  reset(prepare?: ActionStep) {
    const fallback = this.instrument.texts.couldNotReset;
    return this.#command("reset", fallback, prepare, (api, id) => api.reset(id));
  }

  /** Rejects when the window must stay. */
  async flushBeforeClose() {
    if (this.isOpen) this.instrument.commitDrafts();
    this.#isClosing = true;
    this.instrument.stopSending();
    this.#cutActionShort();
    await this.instrument.flushStores();
  }

  /** The answer's session, if it is this instrument's and, where an id is given, that one. */
  own(answer: LiveSession | null | undefined, id = answer?.id) {
    return answer?.instrumentId === this.instrument.id && answer.id === id
      ? (answer as Live)
      : null;
  }

  runningSessionWithId(answer: LiveSession | null | undefined, id: string) {
    return answer?.status === "running" ? this.own(answer, id) : null;
  }

  take(live: Live | null) {
    this.#live = live;
    this.notify();
  }

  /** Takes the answer to a change, unless the page has moved on to another session. */
  accept(answer: LiveSession | null) {
    const own = this.target && this.own(answer, this.target.id);
    if (own) this.take(own);
    return own;
  }

  /** For a request outside an action. Answers a function that says whether its answer still counts. */
  watchStatus() {
    const revision = this.#statusRevision;
    return () => this.isIdle && revision === this.#statusRevision;
  }

  setPhase(phase: Phase) {
    this.#phase = phase;
    this.notify();
  }

  /** The page is left without a session, for this reason. */
  fail(reason: unknown, fallback: string) {
    this.#live = null;
    this.#error = { text: errorText(reason, fallback) };
    this.setPhase(this.#isKeptWaiting(reason) ? "busy" : "error");
  }

  /** An error with an owner can be cleared by that owner without touching anybody else's. */
  setError(text: string | null, owner?: string) {
    this.#error = text ? { text, owner } : null;
    this.notify();
  }

  clearErrorOf(owner: string) {
    if (this.#error?.owner === owner) this.setError(null);
  }

  /** Shows the failure of a request outside an action, until null says that one went through. */
  report(error: unknown, fallback: string, owner = fallback) {
    if (error === null) return this.clearErrorOf(owner);
    // A straggler mustn't hide why the session is gone.
    if (!this.isOpen || this.#phase !== "ready" || isRefusedForClosing(error)) return;
    this.setError(errorText(error, fallback), owner);
  }

  async #command(
    name: string,
    fallback: string,
    prepare: ActionStep | undefined,
    send: (api: LiveClient, sessionId: string) => Promise<LiveSession | null>,
  ) {
    const live = this.#live;
    if (!live) return false;
    return this.run(name, fallback, async (scope) => {
      await scope.wait(prepare?.(scope));
      this.accept(await send(scope.api, live.id));
    });
  }

  #isKeptWaiting(error: unknown) {
    const isTaken =
      error instanceof EngineTakenError || apiErrorCode(error) === "live_inference_busy";
    return isTaken && this.instrument.waitsForEngine === true;
  }

  #cutActionShort() {
    this.#lock.invalidate();
    this.#statusRevision++;
    this.notify();
  }

  #resumeAfterAbortedClose() {
    if (!this.#isClosing) return;
    this.#isClosing = false;
    if (this.#replacement.isUnfinished) void this.initialize();
    else if (this.#phase === "ready") this.instrument.recover();
    this.notify();
  }

  #followPhaseWithPolling() {
    if (this.#phase === "ready" && this.isOpen) {
      this.#stopPolling ??= poll(() => this.#poll(), {
        everyMs: () => POLL_MS[this.environment.isVisible() ? "visible" : "hidden"],
      });
    } else {
      this.#stopPolling?.();
      this.#stopPolling = null;
    }
  }

  async #poll() {
    if (!this.isIdle) return;
    const { texts, waitsForEngine } = this.instrument;
    const before = this.#live;
    const isStatusCurrent = this.watchStatus();
    // The answer to a change that came in meanwhile is the newer of the two.
    const isCurrent = () => isStatusCurrent() && this.#live === before;
    let answer: LiveSession | null;
    try {
      answer = await this.api.status();
    } catch (error) {
      if (!isCurrent() || isRefusedForClosing(error)) return;
      this.#pollError = errorText(error, texts.statusUnavailable);
      return this.notify();
    }
    if (!isCurrent()) return;

    this.#pollError = null;
    const own = this.own(answer);
    if (own) {
      this.take(own);
      for (const listener of this.#pollListeners) listener();
    } else if (answer && waitsForEngine) {
      this.fail(new EngineTakenError(texts.otherInstrument), texts.ended);
    } else if (before) this.fail(null, texts.ended);
    else this.notify();
  }
}

/** The host refuses everything while it asks to close, which would hide why the window stays. */
function isRefusedForClosing(error: unknown) {
  return apiErrorCode(error) === "live_inference_closing";
}
