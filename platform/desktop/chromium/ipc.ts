import { EventEmitter } from "node:events";
import type { IpcMain, IpcMainEvent } from "../shell";

type Handler = (event: IpcMainEvent, ...args: unknown[]) => unknown;

class Ipc extends EventEmitter implements IpcMain {
  readonly #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler) {
    if (this.#handlers.has(channel)) throw new Error(`"${channel}" already has a handler.`);
    this.#handlers.set(channel, handler);
  }

  async answer(channel: string, event: IpcMainEvent, args: unknown[]) {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler is registered for "${channel}".`);
    return handler(event, ...args);
  }

  deliver(channel: string, event: IpcMainEvent, args: unknown[]) {
    // The page chooses the name, and an emitter throws an "error" that nobody listens to.
    if (this.listenerCount(channel) > 0) this.emit(channel, event, ...args);
  }
}

export const ipc = new Ipc();
