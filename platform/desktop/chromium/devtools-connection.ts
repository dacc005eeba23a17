import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Pending {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The browser itself or one of its pages. Emits the protocol's events by name, and "detached". */
export class DevToolsSession extends EventEmitter {
  isDetached = false;

  constructor(
    private readonly connection: DevToolsConnection,
    readonly id?: string,
  ) {
    super();
  }

  send<Result = unknown>(method: string, params: object = {}): Promise<Result> {
    if (this.isDetached) return Promise.reject(new Error("The window was closed."));
    return this.connection.request(method, params, this.id) as Promise<Result>;
  }

  /** For commands that mean nothing any more once their page has gone. */
  tell(method: string, params: object = {}) {
    this.send(method, params).catch(() => {});
  }
}

/** The DevTools protocol over the browser's pipe: JSON messages, each ended by a zero byte. */
export class DevToolsConnection {
  readonly root = new DevToolsSession(this);
  readonly #sessions = new Map<string | undefined, DevToolsSession>([[undefined, this.root]]);
  readonly #pending = new Map<number, Pending>();
  readonly #output: Writable;
  #lastId = 0;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    let unfinished = "";
    input.setEncoding("utf8").on("data", (chunk: string) => {
      const messages = (unfinished + chunk).split("\0");
      unfinished = messages.pop() ?? "";
      for (const message of messages) this.#receive(JSON.parse(message));
    });
    // A broken pipe closes, and that is handled.
    for (const stream of [input, output]) stream.on("error", () => {});
    input.on("close", () => {
      for (const id of [...this.#sessions.keys()]) this.#detach(id);
    });
    this.root.setMaxListeners(0);
    this.root.on("Target.detachedFromTarget", ({ sessionId }) => this.#detach(sessionId));
  }

  async attach(targetId: string): Promise<DevToolsSession> {
    const { sessionId } = await this.root.send<{ sessionId: string }>("Target.attachToTarget", {
      targetId,
      flatten: true,
    });
    const session = new DevToolsSession(this, sessionId);
    this.#sessions.set(sessionId, session);
    return session;
  }

  request(method: string, params: object, sessionId?: string): Promise<unknown> {
    const id = ++this.#lastId;
    this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return new Promise((resolve, reject) => this.#pending.set(id, { sessionId, resolve, reject }));
  }

  #receive({ id, sessionId, method, params, result, error }: Message) {
    if (id === undefined) {
      if (method) this.#sessions.get(sessionId)?.emit(method, params);
      return;
    }
    const pending = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) pending?.reject(new Error(error.message));
    else pending?.resolve(result);
  }

  #detach(sessionId: string | undefined) {
    const session = this.#sessions.get(sessionId);
    if (!session) return;
    this.#sessions.delete(sessionId);
    session.isDetached = true;
    for (const [id, pending] of this.#pending) {
      if (pending.sessionId !== sessionId) continue;
      this.#pending.delete(id);
      pending.reject(new Error("The window was closed."));
    }
    session.emit("detached");
  }
}
