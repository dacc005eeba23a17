/*
 * Watches the session and asks for the saved MIDI source again until the session confirms it. A
 * notification compares settings with session and starts at most one request; a failure arms a
 * timer with a growing delay, which leads back to the same check. The user's own choice runs as an
 * action step instead: it stops the timer, waits out a request under way, then sends its own. Both
 * ways end in the same confirming call.
 */
import type { MidiInputMode } from "../../../shared/instruments/instrument-settings";
import type { LiveSession } from "../../../shared/instruments/live-session";
import type { ActionScope } from "./action-scope";
import { Timer } from "./emitters";
import type { InstrumentSession } from "./instrument-session";
import type { LiveClient } from "./live-client";

interface MidiSettings {
  midiInputMode: MidiInputMode;
  selectedMidiSourceId: string | null;
}

export const MIDI_ERROR_OWNER = "midi";

/** Keeps the session on the saved MIDI source, whenever that is plugged in. */
export class MidiInput<Live extends LiveSession> {
  /** The session and source that the attempts were counted for. */
  #key: string | null = null;
  #attempts = 0;
  #inFlight: Promise<void> | null = null;
  readonly #retry = new Timer(() => this.#reconnectIfNeeded());

  constructor(
    private readonly session: InstrumentSession<Live>,
    private readonly settings: () => MidiSettings,
  ) {
    session.subscribe(() => this.#reconnectIfNeeded());
  }

  /** Points a session at the saved source, or at none. */
  restore(api: LiveClient, sessionId: string) {
    return this.#point(api, sessionId, savedMidiSource(this.settings()));
  }

  /** The user's choice, as a step of an action. Saving it is the caller's. */
  async select(scope: ActionScope, sourceId: string | null) {
    this.reset();
    // A reconnect still under way could otherwise reach the host after the user's choice and put
    // the saved source back.
    await scope.wait(this.#inFlight);
    const live = this.session.live;
    if (!live) return;
    const selection = await scope.attempt(this.#point(scope.api, live.id, sourceId));
    if (!selection.failed) return this.session.take(selection.value);
    // Perhaps only the answer was lost.
    const { value: status } = await scope.attempt(scope.api.status());
    const running = this.session.runningSessionWithId(status, live.id);
    // A missing session gives undefined, which differs from null too, so choosing no source also
    // fails when the session is gone.
    if (running?.selectedMidiSourceId !== sourceId) throw selection.error;
    this.session.take(running);
  }

  reset() {
    this.#retry.cancel();
    this.#attempts = 0;
  }

  async #point(api: LiveClient, sessionId: string, sourceId: string | null) {
    const { texts } = this.session.instrument;
    const live = this.session.own(await api.setMidiSource(sessionId, sourceId), sessionId);
    if (!live) throw new Error(texts.midiSessionEnded);
    // An answer alone isn't enough: it must show the requested source, or the call counts as
    // failed.
    if (live.selectedMidiSourceId !== sourceId) throw new Error(texts.midiNotConfirmed);
    return live;
  }

  #reconnectIfNeeded() {
    const live = this.session.target;
    const sourceId = live && midiSourceToReconnect(this.settings(), live);
    const key = live && sourceId && `${live.id}:${sourceId}`;
    // Another session or source, or no need to reconnect any more, starts the count afresh and
    // drops the waiting retry.
    if (key !== this.#key) this.reset();
    this.#key = key;
    // An armed retry blocks here, so frequent notifications can't cut its delay short.
    if (!live || !key || !this.session.isIdle || this.#inFlight || this.#retry.isArmed) return;
    this.#inFlight = this.#reconnect(live.id, key).finally(() => {
      this.#inFlight = null;
    });
  }

  async #reconnect(sessionId: string, key: string) {
    const { session } = this;
    const isStatusCurrent = session.watchStatus();
    // Checked after the await: an outcome for an outdated status or pairing is dropped, errors
    // included.
    const isCurrent = () => isStatusCurrent() && this.#key === key;
    try {
      const live = await this.restore(session.api, sessionId);
      if (!isCurrent()) return;
      session.accept(live);
      session.clearErrorOf(MIDI_ERROR_OWNER);
    } catch (error) {
      if (!isCurrent()) return;
      this.#retry.start(midiReconnectDelay(++this.#attempts));
      session.report(error, session.instrument.texts.couldNotReconnectMidi, MIDI_ERROR_OWNER);
    }
  }
}

/** The saved source, while it is plugged in and the session doesn't listen to it. */
export function midiSourceToReconnect(
  settings: MidiSettings,
  { midiSources, selectedMidiSourceId }: Pick<LiveSession, "midiSources" | "selectedMidiSourceId">,
) {
  const sourceId = savedMidiSource(settings);
  const isConnected = midiSources.some(({ id, connected }) => connected && id === sourceId);
  return isConnected && sourceId !== selectedMidiSourceId ? sourceId : null;
}

export function savedMidiSource({ midiInputMode, selectedMidiSourceId }: MidiSettings) {
  return midiInputMode === "midi" ? selectedMidiSourceId : null;
}

function midiReconnectDelay(attempt: number) {
  // Doubles from half a second up to a cap: attempts 1, 2 and 5 wait 500, 1000 and 8000 ms, and
  // attempt 6 would give 16000 but waits 10000.
  return Math.min(10_000, 500 * 2 ** (attempt - 1));
}
