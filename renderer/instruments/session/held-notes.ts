import type { LiveSession } from "../../../shared/instruments/live-session";
import { Timer } from "./emitters";
import type { InstrumentSession } from "./instrument-session";
import { LatestValueSendQueue } from "./send-queues";

const RETRY_DELAYS_MS = [100, 200, 400];

/**
 * The notes that the page holds, each under the name of what holds it. Every request carries all
 * of them, so the next one that gets through ends whatever a lost one left ringing.
 */
export class HeldNotes<Live extends LiveSession> {
  readonly #notes = new Map<string, number>();
  readonly #queue = new LatestValueSendQueue<number[]>((notes) =>
    this.inTurn(() => this.#send(notes)),
  );
  readonly #retry = new Timer(() => this.#flush().catch(() => {}));
  #retries = 0;
  #isUnconfirmed = false;
  /** From the clock, to stay above what an earlier page has sent to the same session. */
  #sequence = Date.now() * 1000;
  #sessionId: string | undefined;

  constructor(
    private readonly session: InstrumentSession<Live>,
    private readonly couldNotSend: string,
    /** For an instrument whose changes must not overtake each other. */
    private readonly inTurn = (send: () => Promise<void>) => send(),
  ) {
    session.subscribe(() => this.#followSession());
    session.onPoll(() => {
      if (this.#isUnconfirmed && !this.#retry.isArmed) this.#flush().catch(() => {});
    });
  }

  /** The page's notes and those that the session reports, such as a MIDI keyboard's. */
  get active() {
    return sortedUniqueNotes([...this.#notes.values(), ...(this.session.live?.activeNotes ?? [])]);
  }

  set(source: string, note: number | null) {
    if (!this.session.isOpen || (this.#notes.get(source) ?? null) === note) return;
    if (note === null) this.#notes.delete(source);
    else this.#notes.set(source, note);
    this.announce().catch(() => {});
  }

  /** Releases the notes whose source begins with the prefix, and waits until the session knows. */
  release(prefix = "") {
    const sources = [...this.#notes.keys()].filter((source) => source.startsWith(prefix));
    for (const source of sources) this.#notes.delete(source);
    return sources.length > 0 ? this.announce() : this.#flush();
  }

  /** Tells the session what is held, also when nothing has changed here. */
  announce() {
    this.#retries = 0;
    this.#queue.enqueue(sortedUniqueNotes(this.#notes.values()));
    const sent = this.#flush();
    this.session.notify();
    return sent;
  }

  /** The page stops sending. Unless the host is about to stop the session, it leaves in silence. */
  stop() {
    const live = this.session.target;
    if (live && (this.#notes.size > 0 || this.#isUnconfirmed)) {
      this.session.api.setNotes(live.id, { sequence: ++this.#sequence, notes: [] }).catch(() => {});
    }
    this.#forget();
  }

  #forget() {
    this.#notes.clear();
    this.#queue.discardPending();
    this.#retry.cancel();
    this.#isUnconfirmed = false;
  }

  #followSession() {
    const id = this.session.live?.id;
    if (id === this.#sessionId) return;
    this.#sessionId = id;
    this.#forget();
  }

  async #flush() {
    this.#retry.cancel();
    try {
      await this.#queue.flush();
    } catch (error) {
      // Everybody who waited for the same request comes through here.
      if (this.session.target && !this.#retry.isArmed) this.#retryOrReport(error);
      throw error;
    }
  }

  #retryOrReport(error: unknown) {
    const delayMs = RETRY_DELAYS_MS[this.#retries++];
    if (delayMs) this.#retry.start(delayMs);
    else this.session.report(error, this.couldNotSend, "notes");
  }

  async #send(notes: number[]) {
    const { session } = this;
    const live = session.target;
    if (!live) return;
    const isStatusCurrent = session.watchStatus();
    this.#isUnconfirmed = true;
    const answer = await session.api.setNotes(live.id, { sequence: ++this.#sequence, notes });
    this.#isUnconfirmed = false;
    this.#retries = 0;
    session.clearErrorOf("notes");
    if (isStatusCurrent()) session.accept(answer);
    else if (answer && session.live?.id === answer.id) {
      // No poll runs during an action, so the keys that it has released would stay lit.
      session.accept({ ...session.live, activeNotes: answer.activeNotes });
    }
  }
}

function sortedUniqueNotes(notes: Iterable<number>) {
  return [...new Set(notes)].sort((first, second) => first - second);
}
