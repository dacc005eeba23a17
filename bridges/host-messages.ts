import { ipcRenderer } from "#desktop/bridge";
import type { Unsubscribe } from "../shared/bridge";
import { errorMessage } from "../shared/errors";

/** Electron puts this, and the class of the error, before the message that the user is to read. */
const SHELL_PREFIX = /^Error invoking remote method '[^']*': (?:\w+: )?/;

/** Asks the host. Its answer is trusted to be what the bridge's type promises. */
export async function ask<Answer>(channel: string, ...values: unknown[]): Promise<Answer> {
  try {
    return (await ipcRenderer.invoke(channel, ...values)) as Answer;
  } catch (error) {
    throw new Error(errorMessage(error).replace(SHELL_PREFIX, ""));
  }
}

/** Hears an event of the host. The listener gets its values, never the shell's event object. */
export function subscribe(channel: string, listener: (...values: unknown[]) => void): Unsubscribe {
  const hear = (_event: unknown, ...values: unknown[]) => listener(...values);
  ipcRenderer.on(channel, hear);
  return () => {
    ipcRenderer.removeListener(channel, hear);
  };
}

/** A bridge member through which a page hears the well-formed values of one event. */
export function subscription<T>(channel: string, isValid: (value: unknown) => value is T) {
  return (callback: (value: T) => void) =>
    subscribe(channel, (value) => {
      if (isValid(value)) callback(value);
    });
}
