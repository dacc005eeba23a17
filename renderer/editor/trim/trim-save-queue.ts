import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import { sameTrim } from "./trim-model";

export type TrimSaveState = "idle" | "saving" | "saved" | "error";

/** Stores one take's trim, one save at a time. Edits made meanwhile become one further save. */
export class TrimSaveQueue {
  readonly #save: (trim: VariationTrim) => Promise<unknown>;
  readonly #onState: (state: TrimSaveState) => void;
  /** The user's latest edit. */
  #desired: VariationTrim;
  /** What the host is known to hold. After a failed save nobody knows. */
  #persisted: VariationTrim | undefined;
  #running: Promise<boolean> | undefined;
  #state: TrimSaveState = "idle";
  #disposed = false;

  constructor(
    initial: VariationTrim,
    save: (trim: VariationTrim) => Promise<unknown>,
    onState: (state: TrimSaveState) => void,
  ) {
    this.#desired = { ...initial };
    this.#persisted = { ...initial };
    this.#save = save;
    this.#onState = onState;
  }

  isDesired(trim: VariationTrim) {
    return sameTrim(this.#desired, trim);
  }

  desiredTrim() {
    return { ...this.#desired };
  }

  /** The host holds the user's latest edit, and no save is on its way that could change that. */
  isSettled() {
    return !this.#running && this.#isStored();
  }

  /** Takes in the trim that the host reports. False means that an unsaved edit wins over it. */
  reconcilePersisted(reported: VariationTrim) {
    // While a save is out, even an edit back to the stored trim is one to protect.
    if (!this.isSettled() && !this.isDesired(reported)) return false;
    const wasDirty = !this.#isStored();
    this.#persisted = { ...reported };
    this.#desired = { ...reported };
    if (wasDirty) this.#setState("saved");
    return true;
  }

  enqueue(trim: VariationTrim) {
    this.#desired = { ...trim };
    return this.retry();
  }

  /** Answers whether the latest edit is stored. Never fails. */
  async retry() {
    if (this.isSettled()) return true;
    this.#running ??= this.#flush();
    return this.#running;
  }

  /** A save that is out goes on to its end, but nobody hears of it. */
  dispose() {
    this.#disposed = true;
  }

  async #flush() {
    let stored = true;
    while (stored && !this.#isStored()) {
      this.#setState("saving");
      stored = await this.#store(this.#desired);
    }
    this.#running = undefined;
    this.#setState(stored ? "saved" : "error");
    return stored;
  }

  async #store(trim: VariationTrim) {
    try {
      await this.#save({ ...trim });
      this.#persisted = trim;
      return true;
    } catch {
      // Only the answer was lost, if the host has reported this very trim meanwhile.
      if (sameTrim(trim, this.#persisted)) return true;
      this.#persisted = undefined;
      return false;
    }
  }

  #isStored() {
    return sameTrim(this.#desired, this.#persisted);
  }

  #setState(state: TrimSaveState) {
    if (state === this.#state) return;
    this.#state = state;
    if (!this.#disposed) this.#onState(state);
  }
}
