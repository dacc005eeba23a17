import type { LiveControls } from "../../../shared/instruments/live-controls";
import type { ColliderLiveSession, LiveSession } from "../../../shared/instruments/live-session";
import { errorText } from "../../api/api-client";
import { LiveMix } from "../mix/live-mix";
import {
  colliderBlendWeights,
  EMPTY_SURFACE,
  type MixNode,
  type MixSurface,
  rosterMatchesSession,
  type StageSize,
  surfaceToStored,
  withoutLostAudio,
} from "../mix/mix-surface";
import type { ActionScope } from "../session/action-scope";
import { IntervalBatcher, ThrottledEmitter } from "../session/emitters";
import type { InstrumentSession } from "../session/instrument-session";
import { SendChannel } from "../session/send-channel";

export const COLLIDER_SURFACE_PATH = "/api/instruments/collider/surface";

/** Until the stage has been measured. */
export const COLLIDER_DEFAULT_STAGE_SIZE: StageSize = { width: 1000, height: 640 };

const ROSTER_TRIES = 3;
const ROSTER_PAUSE_MS = 100;

/** Collider's surface, and its two copies: the one in the store and the one that is heard. */
export class ColliderMix {
  readonly requests: LiveMix<ColliderLiveSession, MixNode>;
  #surface: MixSurface = EMPTY_SURFACE;
  /** What the session last confirmed: where a refused roster rolls back to. */
  #confirmed: MixSurface = EMPTY_SURFACE;
  #stageSize = COLLIDER_DEFAULT_STAGE_SIZE;
  #rewriting: ActionScope | null = null;

  readonly saves = new SendChannel<MixSurface>({
    timing: IntervalBatcher,
    intervalMs: 1000,
    send: (surface) =>
      this.session.api.request("PUT", COLLIDER_SURFACE_PATH, surfaceToStored(surface)),
    onOutcome: (error) => this.session.report(error, "Couldn’t save the Collider surface."),
  });

  /** Rosters and blends share one channel, so that a blend never overtakes its roster. */
  readonly #pushes = new SendChannel<MixSurface>({
    timing: ThrottledEmitter,
    intervalMs: 100,
    send: () => this.#push(),
    onOutcome: (error) => this.session.report(error, "Couldn’t update the blend."),
  });

  constructor(private readonly session: InstrumentSession<ColliderLiveSession>) {
    this.requests = new LiveMix(session, ({ listener, nodes }) =>
      colliderBlendWeights(listener, nodes, this.#stageSize),
    );
  }

  get surface() {
    return this.#surface;
  }

  /** A user's edit. Answers whether it was taken. */
  edit(surface: MixSurface, { rosterChanged = false } = {}) {
    if (!this.session.isOpen || this.#rewriting) return false;
    this.show(surface);
    if (rosterChanged) this.#pushes.sendNow(surface);
    else this.#pushes.schedule(surface);
    return true;
  }

  /** Shows and saves a surface, without a word to the session. */
  show(surface: MixSurface) {
    this.#surface = surface;
    this.saves.schedule(surface);
    this.session.notify();
  }

  /** Shows a surface that the store and the session have already. */
  confirm(surface: MixSurface) {
    this.#surface = surface;
    this.#confirmed = surface;
    this.session.notify();
  }

  setStageSize(size: StageSize) {
    if (size.width <= 0 || size.height <= 0) return;
    this.#stageSize = size;
    this.schedulePush();
  }

  schedulePush() {
    if (this.session.target) this.#pushes.schedule(this.#surface);
  }

  stopSending() {
    return this.#pushes.cancel();
  }

  /** For an action that changes the roster itself. Edits and pushes rest meanwhile. */
  async rewrite(scope: ActionScope, step: () => Promise<unknown>) {
    this.#rewriting = scope;
    try {
      await scope.wait(this.stopSending());
      await step();
    } finally {
      // A close may have cut this one short, and its recovery be under way by now.
      if (this.#rewriting === scope) this.#rewriting = null;
      this.schedulePush();
    }
  }

  /** Brings all of the session in line: controls, roster, blend. Answers the surface that it has now. */
  async reconcileColliderSession(
    scope: ActionScope,
    sessionId: string,
    desired: MixSurface,
    controls: Partial<LiveControls>,
  ) {
    const { session, requests } = this;
    const { api } = scope;
    const running = (answer: LiveSession | null, step: string) => {
      const live = session.runningSessionWithId(answer, sessionId);
      if (!live) throw new Error(`Collider session ended during ${step} reconciliation.`);
      return live;
    };
    if (!session.own(await api.status(), sessionId)) {
      throw new Error("The realtime Collider session ended during reconciliation.");
    }

    let live = running(await api.update(sessionId, { controls }), "control");
    const surface = withoutLostAudio(desired, live);
    const strayAudio = live.prompts.find(
      ({ id, kind }) => kind === "audio" && !surface.nodes.some((node) => node.id === id),
    );
    const roster = strayAudio
      ? requests.changeAudio(scope, live, surface, { promptId: strayAudio.id })
      : requests.sendRoster(api, live, surface);
    live = running(await roster, "prompt");
    session.take(running(await requests.sendWeights(api, live, surface), "blend"));
    return surface;
  }

  /** Reads the newest surface and session when its turn comes. */
  async #push() {
    const live = this.session.target;
    if (!live || this.#rewriting) return;
    const surface = withoutLostAudio(this.#surface, live);
    if (surface !== this.#surface) this.show(surface);
    if (!rosterMatchesSession(surface, live)) return this.#pushRoster(live.id);
    if (!this.requests.blendMatchesSession(surface, live)) {
      this.session.accept(await this.requests.sendWeights(this.session.api, live, surface));
    }
    this.#confirmed = surface;
  }

  async #pushRoster(sessionId: string) {
    const { session } = this;
    const surface = this.#surface;
    /** A newer roster has its own push waiting. */
    const current = () => {
      const live = session.own(session.target, sessionId);
      const isNewest = rosterKey(surface) === rosterKey(this.#surface);
      return isNewest && !this.#rewriting ? live : null;
    };
    const confirms = (answer: LiveSession | null) => {
      const live = session.accept(answer);
      if (!live || !rosterMatchesSession(surface, live)) return false;
      this.#confirmed = surface;
      return true;
    };

    let failure: unknown;
    for (let tries = 0; tries < ROSTER_TRIES; tries++) {
      if (tries > 0) await new Promise((resume) => setTimeout(resume, tries * ROSTER_PAUSE_MS));
      const live = current();
      if (!live) return;
      try {
        if (confirms(await this.requests.sendRoster(session.api, live, surface))) return;
        failure = new Error("The native Collider prompt roster was not confirmed.");
      } catch (error) {
        failure = error;
      }
    }

    const status = await session.api.status().catch(() => undefined);
    if (!current()) return;
    if (status && confirms(status)) return session.setError(null);
    this.#rollBack(errorText(failure, "Couldn’t update Collider prompts."), sessionId, status);
  }

  /** `status` is undefined when it couldn't be read. */
  #rollBack(reason: string, sessionId: string, status: LiveSession | null | undefined) {
    const { session } = this;
    const live = session.own(status, sessionId);
    this.show(this.#confirmed);
    if (status === undefined) {
      session.setError(
        `${reason} The visible prompts were restored, but the live session could not be confirmed.`,
      );
    } else if (live) session.setError(`${reason} The previous prompts were restored.`);
    else {
      session.fail(
        null,
        `${reason} The live Collider session is no longer available; the previous prompts were restored.`,
      );
    }
    // Only the weights: a roster that is refused too would roll back to itself for ever.
    if (session.live && rosterMatchesSession(this.#surface, session.live)) this.schedulePush();
  }
}

function rosterKey({ nodes }: MixSurface) {
  return JSON.stringify(nodes.map((node) => [node.id, node.kind === "text" && node.text]));
}
