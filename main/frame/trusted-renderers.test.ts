import { describe, expect, it } from "vitest";
import { fakeWindow, PAGE_ORIGIN, trustedWindow } from "./testing/fake-window";
import {
  destroyAllTrustedRenderers,
  getTrustedRenderer,
  MAIN_RENDERER_ROLES,
  registerTrustedRenderer,
  THEME_RENDERER_ROLES,
  trustedRendererForWindow,
  unregisterTrustedRenderer,
} from "./trusted-renderers";

const UNTRUSTED = "Rejected IPC call from an untrusted renderer";
const WRONG_ROUTE = "Rejected IPC call from an unexpected renderer route";
const WRONG_ROLE = "Renderer role is not allowed to perform this action";

describe("the sender of a bridge message", () => {
  it.each([
    ["main", "/samples?tag=1"],
    ["feedback", "/feedback#form"],
    ["feedback", "/feedback?"],
    ["instrument:jam", "/instrument/jam"],
  ] as const)("passes as %s at %s", (role, path) => {
    const window = trustedWindow(role, path);
    expect(getTrustedRenderer(window.context)).toEqual({ window, role, origin: PAGE_ORIGIN });
  });

  it.each([
    ["main", "http://127.0.0.1:4101/", UNTRUSTED],
    ["main", "file:///etc/passwd", UNTRUSTED],
    ["feedback", "/feedback?x=1", WRONG_ROUTE],
    ["instrument:jam", "/instrument/vorel", WRONG_ROUTE],
    ["about", "/about", WRONG_ROLE],
  ] as const)("is refused as %s at %s", (role, path, message) => {
    expect(() => getTrustedRenderer(trustedWindow(role, path).context)).toThrow(message);
  });

  it("is held to the roles of the request", () => {
    const about = trustedWindow("about", "/about");
    const jam = trustedWindow("instrument:jam", "/instrument/jam");
    expect(getTrustedRenderer(about.context, THEME_RENDERER_ROLES).role).toBe("about");
    expect(() => getTrustedRenderer(jam.context, MAIN_RENDERER_ROLES)).toThrow(WRONG_ROLE);
  });

  it("must be the top frame of a registered, living window", () => {
    const window = trustedWindow("main");
    const { sender, senderFrame } = window.context;
    for (const context of [
      fakeWindow().context,
      { sender, senderFrame: { ...senderFrame } },
      { sender, senderFrame: null },
    ]) {
      expect(() => getTrustedRenderer(context)).toThrow(UNTRUSTED);
    }
    window.destroy();
    expect(() => getTrustedRenderer(window.context)).toThrow(UNTRUSTED);
  });
});

describe("the registry", () => {
  it("lets a window change its role, but not take another's page id", () => {
    const window = trustedWindow("main");
    const impostor = fakeWindow();
    impostor.webContents.id = window.webContents.id;

    registerTrustedRenderer(window, "about", PAGE_ORIGIN);
    expect(() => registerTrustedRenderer(impostor, "main", PAGE_ORIGIN)).toThrow(
      "Trusted renderer identity collision",
    );
    unregisterTrustedRenderer(impostor);
    expect(trustedRendererForWindow(window)?.role).toBe("about");
    expect(trustedRendererForWindow(impostor)).toBeUndefined();
  });

  it("is empty before it destroys its windows", () => {
    const [first, second] = [trustedWindow("main"), trustedWindow("about")];
    let seenWhileClosing: unknown = "not closed";
    first.on("closed", () => {
      seenWhileClosing = trustedRendererForWindow(second);
    });
    destroyAllTrustedRenderers();
    expect([seenWhileClosing, second.isDestroyed()]).toEqual([undefined, true]);
  });
});
