import { type ApiRequest, type LiveClient, liveClient } from "./live-client";

interface Admission {
  readonly action: string;
}

/** Admits one action at a time. An admission is known by its identity, not by its name. */
export class ActionLock {
  #active: Admission | null = null;

  acquire(action: string): Admission | null {
    if (this.#active) return null;
    this.#active = { action };
    return this.#active;
  }

  owns(token: Admission) {
    return this.#active === token;
  }

  currentAction() {
    return this.#active?.action ?? null;
  }

  release(token: Admission) {
    if (!this.owns(token)) return false;
    this.invalidate();
    return true;
  }

  invalidate() {
    this.#active = null;
  }
}

/**
 * What an action waits through. A wait that returns to an action which is no longer current
 * throws, so the action ends there, and the session drops that failure like its result.
 */
export class ActionScope {
  /** Each request is such a wait, and none leaves once the action is over. */
  readonly api: LiveClient;

  constructor(
    request: ApiRequest,
    private readonly isCurrent: () => boolean,
  ) {
    this.api = liveClient(async <Answer>(method: string, path: string, body?: unknown) => {
      this.#check();
      return this.wait(request<Answer>(method, path, body));
    });
  }

  async wait<Result>(work: Result): Promise<Awaited<Result>> {
    try {
      return await work;
    } finally {
      this.#check();
    }
  }

  /** A wait whose failure is a value. Unlike a `catch`, it can't swallow the end of the action. */
  attempt<Result>(work: Promise<Result>) {
    return this.wait(
      work.then(
        (value) => ({ failed: false as const, value }),
        (error: unknown) => ({ failed: true as const, value: undefined, error }),
      ),
    );
  }

  #check() {
    if (!this.isCurrent()) throw new Error("The action was superseded.");
  }
}
