import { useSyncExternalStore } from "react";

/** What a plain class knows, for components to follow. The class owns it, and alone changes it. */
export class Store<State extends object> {
  readonly #listeners = new Set<() => void>();
  #current: State;

  constructor(initial: State) {
    this.#current = initial;
  }

  /** Another object after every change. */
  get current() {
    return this.#current;
  }

  /** A patch that changes nothing is told to nobody. */
  set(patch: Partial<State>) {
    const names = Object.keys(patch) as (keyof State)[];
    if (names.every((name) => patch[name] === this.#current[name])) return;
    this.#current = { ...this.#current, ...patch };
    for (const listener of this.#listeners) listener();
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };
}

export function useStore<State extends object>(store: Store<State>) {
  return useSyncExternalStore(store.subscribe, () => store.current);
}
