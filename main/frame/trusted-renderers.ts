import type { BrowserWindow, IpcMainInvokeEvent } from "#desktop";
import { INSTRUMENT_IDS, type InstrumentId } from "../../shared/instruments";

export type SecondaryRole = "about" | "documentation" | "feedback" | "licenses";
export type RendererRole = "main" | SecondaryRole | `instrument:${InstrumentId}`;
export type RendererRoles = ReadonlySet<RendererRole>;

interface TrustedRendererEntry {
  window: BrowserWindow;
  role: RendererRole;
  /** The origin of the address that the window was opened with. */
  origin: string;
}

/** Who sent a bridge request or event. */
export type BridgeContext = Pick<IpcMainInvokeEvent, "sender" | "senderFrame">;

export const MAIN_RENDERER_ROLES: RendererRoles = new Set(["main"]);
export const INSTRUMENT_RENDERER_ROLES: RendererRoles = new Set(
  INSTRUMENT_IDS.map((id) => `instrument:${id}` as const),
);
export const API_RENDERER_ROLES: RendererRoles = new Set<RendererRole>([
  "main",
  "feedback",
  ...INSTRUMENT_RENDERER_ROLES,
]);
export const THEME_RENDERER_ROLES: RendererRoles = new Set([
  ...API_RENDERER_ROLES,
  "about",
  "documentation",
  "licenses",
]);

export function instrumentRendererRoles(id: InstrumentId): RendererRoles {
  return new Set([`instrument:${id}` as const]);
}

const entriesByPageId = new Map<number, TrustedRendererEntry>();
// A closed window no longer tells its page's id.
const pageIds = new WeakMap<BrowserWindow, number>();

/** The test that every bridge handler makes first. It throws unless the sender may ask. */
export function getTrustedRenderer(
  { sender, senderFrame }: BridgeContext,
  allowedRoles = API_RENDERER_ROLES,
): TrustedRendererEntry {
  const entry = entriesByPageId.get(sender.id);
  if (
    !entry ||
    entry.window.isDestroyed() ||
    sender !== entry.window.webContents ||
    !senderFrame ||
    senderFrame !== sender.mainFrame ||
    !isTrustedRendererUrl(senderFrame.url, entry.origin)
  ) {
    throw new Error("Rejected IPC call from an untrusted renderer");
  }
  if (!isRoleRoute(entry.role, new URL(senderFrame.url))) {
    throw new Error("Rejected IPC call from an unexpected renderer route");
  }
  if (!allowedRoles.has(entry.role)) {
    throw new Error("Renderer role is not allowed to perform this action");
  }
  return entry;
}

export function registerTrustedRenderer(window: BrowserWindow, role: RendererRole, origin: string) {
  const pageId = window.webContents.id;
  const holder = entriesByPageId.get(pageId)?.window;
  if (holder && holder !== window) throw new Error("Trusted renderer identity collision");
  entriesByPageId.set(pageId, { window, role, origin });
  pageIds.set(window, pageId);
}

export function unregisterTrustedRenderer(window: BrowserWindow) {
  const pageId = pageIds.get(window);
  if (pageId !== undefined && trustedRendererForWindow(window)) entriesByPageId.delete(pageId);
  pageIds.delete(window);
}

export function trustedRendererForWindow(
  window: BrowserWindow | null | undefined,
): TrustedRendererEntry | undefined {
  const pageId = window ? pageIds.get(window) : undefined;
  const entry = pageId === undefined ? undefined : entriesByPageId.get(pageId);
  return entry?.window === window ? entry : undefined;
}

export function destroyAllTrustedRenderers() {
  const entries = [...entriesByPageId.values()];
  entriesByPageId.clear();
  for (const { window } of entries) {
    pageIds.delete(window);
    if (!window.isDestroyed()) window.destroy();
  }
}

/** The one path that a window of this role shows: "/about", "/instrument/jam". */
export function rolePath(role: Exclude<RendererRole, "main">): string {
  return `/${role.replace(":", "/")}`;
}

/** The main window may show any route, every other window only its own, without a query. */
export function isRoleRoute(role: RendererRole, url: URL): boolean {
  return role === "main" || (url.pathname === rolePath(role) && url.search === "");
}

function isTrustedRendererUrl(address: string, origin: string): boolean {
  return URL.canParse(address) && new URL(address).origin === origin;
}
