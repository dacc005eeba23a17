import type { EventEmitter } from "node:events";

/** Emits an event whose listeners may cancel it, and tells whether it may go ahead. */
export function emitCancellable(emitter: EventEmitter, name: string, ...args: unknown[]): boolean {
  let allowed = true;
  const preventDefault = () => {
    allowed = false;
  };
  emitter.emit(name, { preventDefault }, ...args);
  return allowed;
}
