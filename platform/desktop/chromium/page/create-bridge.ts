import type { DesktopBridge } from "../../shell";
import type { PageChannel } from "./messages";

/** Runs in the page: what a bridge script imports from `#desktop/bridge`. */
export function createBridge(channel: PageChannel): DesktopBridge {
  type Listener = (event: unknown, ...args: unknown[]) => void;
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;

  channel.on("answer", ({ id, value, error }) => {
    if (error === undefined) requests.get(id)?.resolve(value);
    else requests.get(id)?.reject(new Error(error));
    requests.delete(id);
  });
  channel.on("event", ({ channel: name, args }) => {
    for (const listener of listeners.get(name) ?? []) {
      try {
        listener({}, ...args);
      } catch (error) {
        reportError(error);
      }
    }
  });

  return {
    contextBridge: {
      exposeInMainWorld(name, api) {
        Object.defineProperty(window, name, { value: Object.freeze({ ...api }), enumerable: true });
      },
    },
    ipcRenderer: {
      invoke: (name, ...args) =>
        new Promise((resolve, reject) => {
          const id = ++lastId;
          channel.post({ kind: "invoke", id, channel: name, args });
          requests.set(id, { resolve, reject });
        }),
      send: (name, ...args) => channel.post({ kind: "send", channel: name, args }),
      on: (name, listener) => void listeners.set(name, [...(listeners.get(name) ?? []), listener]),
      removeListener(name, listener) {
        listeners.set(name, listeners.get(name)?.filter((other) => other !== listener) ?? []);
      },
    },
  };
}
