import { randomUUID } from "node:crypto";
import { createBridge } from "./create-bridge";
import { installInputBlock } from "./input-block";
import { installMenuPopup } from "./menu-popup";
import type { HostMessage, PageChannel } from "./messages";
import { installWindowBehaviour } from "./window-behaviour";

// The functions of this folder travel to the page as source text. They can use their arguments
// and the page's globals, and nothing that their module imports or declares beside them.

export const BINDING_NAME = "tolmiraShellBinding";
const RECEIVER_NAME = `receive-${randomUUID()}`;

/** The script that runs before each document of an application window. */
export function pageScript(bridgeSource: string): string {
  const isMac = process.platform === "darwin";
  return `(() => {
    const channel = (${openChannel})("${BINDING_NAME}", "${RECEIVER_NAME}");
    if (!channel) return;
    (${installInputBlock})(channel);
    (${installMenuPopup})(channel, ${isMac});
    (${installWindowBehaviour})(channel, ${isMac});
    ((desktopBridge) => {\n${bridgeSource}\n})((${createBridge})(channel));
  })();`;
}

export function deliveryScript(message: HostMessage): string {
  return `globalThis["${RECEIVER_NAME}"]?.(${JSON.stringify(JSON.stringify(message))})`;
}

function openChannel(bindingName: string, receiverName: string): PageChannel | undefined {
  const binding: (text: string) => void = Reflect.get(globalThis, bindingName);
  Reflect.deleteProperty(globalThis, bindingName);
  if (window !== window.top) return undefined;

  const { parse, stringify } = JSON;
  const listeners = new Map<string, (message: never) => void>();
  Object.defineProperty(globalThis, receiverName, {
    value: (text: string) => {
      const message: HostMessage = parse(text);
      listeners.get(message.kind)?.(message as never);
    },
  });
  return {
    post: (message) => binding(stringify(message)),
    on: (kind, listener) => void listeners.set(kind, listener),
  };
}
