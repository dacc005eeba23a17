/*
 * Takes edits of the settings and the mix to the store and to the running session, through
 * debounced channels. The live ones share a queue, so their requests don't overlap, and they look
 * up the session when their turn comes, not when the edit is made. They compare a value with the
 * session before sending it, and after a failure once more with a fresh status. The stores get the
 * whole value, whether or not a session runs.
 */
import type { VorelSettingsView } from "../../../shared/instruments/instrument-settings";
import type { LiveSession, VorelLiveSession } from "../../../shared/instruments/live-session";
import { oneAfterAnother } from "../../../shared/one-after-another";
import { reuseIfDeepEqual } from "../../api/structural-reuse";
import { LiveMix } from "../mix/live-mix";
import { surfaceToStored, withoutLostAudio } from "../mix/mix-surface";
import { DebouncedEmitter } from "../session/emitters";
import type { InstrumentSession } from "../session/instrument-session";
import { SendChannel } from "../session/send-channel";
import { liveControlsFromSettings } from "../session/stored-controls";
import { normalizedNodeWeights, type VorelNode, type VorelSurface } from "./vorel-nodes";

export const VOREL_PATH = "/api/instruments/vorel";
export const COULD_NOT_UPDATE = "Vorel could not update.";

const VOREL_SETTINGS_SAVE_DELAY_MS = 120;
const VOREL_SURFACE_SAVE_DELAY_MS = 180;
const VOREL_LIVE_PUSH_DELAY_MS = 75;
const VOREL_LIVE_PUSH_RETRY_MS = 750;

/**
 * isHeard is asked before sending, to skip what the session already has, and after a failure, to
 * see whether the change arrived all the same.
 */
interface LiveChange<Value> {
  isHeard(value: Value, live: VorelLiveSession): boolean;
  send(value: Value, live: VorelLiveSession): Promise<LiveSession | null>;
}

/** The four ways of Vorel's edits: settings and mix, each to the store and to the session. */
export class VorelChannels {
  readonly mix: LiveMix<VorelLiveSession, VorelNode>;
  readonly settingsStore = new SendChannel<VorelSettingsView>({
    timing: DebouncedEmitter,
    intervalMs: VOREL_SETTINGS_SAVE_DELAY_MS,
    send: (settings) => this.session.api.request("PATCH", `${VOREL_PATH}/settings`, settings),
    onOutcome: (error) => this.session.report(error, "Vorel settings could not be saved."),
  });
  readonly layoutStore = new SendChannel<VorelSurface>({
    timing: DebouncedEmitter,
    intervalMs: VOREL_SURFACE_SAVE_DELAY_MS,
    send: (surface) =>
      this.session.api.request("PUT", `${VOREL_PATH}/surface`, surfaceToStored(surface)),
    onOutcome: (error) => this.session.report(error, "Vorel prompt layout could not be saved."),
  });
  readonly liveSettings = this.#liveChannel<VorelSettingsView>("live-settings", {
    isHeard: liveSettingsMatchSession,
    send: (settings, live) => this.session.api.update(live.id, liveSettingsOf(settings)),
  });
  /**
   * Both callbacks leave out lost audio, so that the comparison and the push judge the same
   * roster.
   */
  readonly liveSurface = this.#liveChannel<VorelSurface>("live-surface", {
    isHeard: (surface, live) => this.mix.blendMatchesSession(withoutLostAudio(surface, live), live),
    send: (surface, live) => this.mix.push(this.session.api, live, withoutLostAudio(surface, live)),
  });

  /** Runs a live change after all earlier ones, whatever became of them. */
  readonly runLiveMutation = oneAfterAnother();

  constructor(private readonly session: InstrumentSession<VorelLiveSession>) {
    // The field initializers have run by now, so the channels above may reach the mix only from
    // inside their callbacks.
    this.mix = new LiveMix(session, normalizedNodeWeights);
  }

  async flushLive() {
    // If this flush rejects, the mix isn't flushed and the caller gets the error.
    await this.liveSettings.flush();
    await this.liveSurface.flush();
  }

  /** Fulfils once nothing is in flight. */
  cancelLive() {
    // The empty change joins the end of the queue, so this also waits for changes that came from
    // outside the two channels.
    return Promise.all([
      this.liveSettings.cancel(),
      this.liveSurface.cancel(),
      this.runLiveMutation(() => {}),
    ]);
  }

  /** Tries both stores to the end, also when the first one fails. */
  async flushStores() {
    // Both start before either is awaited. If both fail, the last line throws the settings' error.
    const flushes = [this.settingsStore.flush(), this.layoutStore.flush()];
    await Promise.allSettled(flushes);
    await Promise.all(flushes);
  }

  /** Sends a value again and again until the session has it. Its error goes when that happens. */
  #liveChannel<Value extends object>(owner: string, change: LiveChange<Value>) {
    // The owner marks the error as this channel's, so a success elsewhere leaves it standing: a
    // refused roster still shows its error after a change of topK was taken.
    return new SendChannel<Value>({
      timing: DebouncedEmitter,
      intervalMs: VOREL_LIVE_PUSH_DELAY_MS,
      retryMs: VOREL_LIVE_PUSH_RETRY_MS,
      send: (value) => this.runLiveMutation(() => this.#deliver(value, change)),
      onOutcome: (error) => this.session.report(error, COULD_NOT_UPDATE, owner),
    });
  }

  async #deliver<Value>(value: Value, { isHeard, send }: LiveChange<Value>) {
    const { session } = this;
    const live = session.target;
    // Returning counts as delivered and ends the retries.
    if (!live || isHeard(value, live)) return;
    try {
      session.accept(await send(value, live));
    } catch (error) {
      if (!session.isOpen) return;
      // Perhaps only the answer was lost.
      const status = session.accept(await session.api.status().catch(() => null));
      // With weights 1 and 0.25 the session should hold 0.25 / 1.25 = 0.2 for the second. If the
      // answer is lost but the status says 0.2, nothing is sent again. Without a status the first
      // error stands and leads to a retry.
      if (!status || !isHeard(value, status)) throw error;
    }
  }
}

/** What a session takes of the settings. */
export function liveSettingsOf(settings: VorelSettingsView) {
  // Sending, comparing and starting all use this shape, so a field added here takes part in all
  // three.
  const { mode, mixMode, midiGateEnabled } = settings;
  return { mode, mixMode, controls: { ...liveControlsFromSettings(settings), midiGateEnabled } };
}

function liveSettingsMatchSession(settings: VorelSettingsView, live: VorelLiveSession) {
  const heard = { mode: live.mode, mixMode: live.mixMode, controls: live.controls };
  // The first argument comes back when both are deeply equal, so identity gives the answer.
  return reuseIfDeepEqual(heard, liveSettingsOf(settings)) === heard;
}
