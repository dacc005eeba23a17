import type { RosterChange } from "../../../shared/instruments/live-requests";
import type {
  BlendLiveSession,
  LiveSession,
  LiveWeights,
} from "../../../shared/instruments/live-session";
import type { ActionScope } from "../session/action-scope";
import type { InstrumentSession } from "../session/instrument-session";
import type { LiveClient } from "../session/live-client";
import { type MixNode, type MixSurface, rosterEntries, rosterMatchesSession } from "./mix-surface";

const WEIGHT_TOLERANCE = 0.000001;

/** The requests that change a session's roster and blend, numbered so that the host takes them. */
export class LiveMix<Live extends BlendLiveSession, Node extends MixNode> {
  /** The newest that were sent, which the session may have taken without the page hearing of it. */
  #promptRevision = 0;
  #blendRevision = 0;

  constructor(
    private readonly session: InstrumentSession<Live>,
    private readonly weightsOf: (surface: MixSurface<Node>) => LiveWeights,
  ) {}

  /** A whole roster under new revisions: for a session, or without one for a start. */
  roster(surface: MixSurface<Node>, live?: Live): RosterChange {
    this.#promptRevision = Math.max(this.#promptRevision, live?.promptRevision ?? 0) + 1;
    return {
      promptRevision: this.#promptRevision,
      blendRevision: this.#nextBlendRevision(live),
      prompts: rosterEntries(surface.nodes),
      weights: this.weightsOf(surface),
    };
  }

  blendMatchesSession(surface: MixSurface<Node>, live: Live) {
    const isHeard = ([id, weight]: [string, number]) =>
      Math.abs((live.weights[id] ?? Number.NaN) - weight) <= WEIGHT_TOLERANCE;
    return (
      rosterMatchesSession(surface, live) && Object.entries(this.weightsOf(surface)).every(isHeard)
    );
  }

  /** The weights alone if the session has this roster, else the roster with them. */
  push(api: LiveClient, live: Live, surface: MixSurface<Node>) {
    return rosterMatchesSession(surface, live)
      ? this.sendWeights(api, live, surface)
      : this.sendRoster(api, live, surface);
  }

  sendRoster(api: LiveClient, live: Live, surface: MixSurface<Node>) {
    const { promptRevision: revision, ...roster } = this.roster(surface, live);
    return api.setRoster(live.id, { instrumentId: live.instrumentId, revision, ...roster });
  }

  sendWeights(api: LiveClient, live: Live, surface: MixSurface<Node>) {
    return api.setWeights(live.id, {
      instrumentId: live.instrumentId,
      // Not the page's own count, which a refused roster leaves ahead of the session.
      promptRevision: live.promptRevision,
      blendRevision: this.#nextBlendRevision(live),
      weights: this.weightsOf(surface),
    });
  }

  /** Loads an audio prompt that `target` has and the session lacks. With no token, removes one. */
  async changeAudio(
    scope: ActionScope,
    live: Live,
    target: MixSurface<Node>,
    { promptId, selectionToken }: { promptId: string; selectionToken?: string },
  ): Promise<LiveSession | null> {
    const body = { instrumentId: live.instrumentId, promptId, ...this.roster(target, live) };
    const change = await scope.attempt(
      selectionToken
        ? scope.api.loadAudio(live.id, { ...body, selectionToken })
        : scope.api.clearAudio(live.id, body),
    );
    if (!change.failed) return change.value;
    // Perhaps only the answer was lost.
    const { value: status } = await scope.attempt(scope.api.status());
    const running = this.session.runningSessionWithId(status, live.id);
    if (running && rosterMatchesSession(target, running)) return running;
    throw change.error;
  }

  #nextBlendRevision(live?: Live) {
    this.#blendRevision = Math.max(this.#blendRevision, live?.blendRevision ?? 0) + 1;
    return this.#blendRevision;
  }
}
