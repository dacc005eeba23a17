import { type BrowserWindow, shell } from "#desktop";
import { reportDiagnosticError } from "../frame/diagnostics";

const SAFE_EXTERNAL_PROTOCOLS = ["http:", "https:", "mailto:"];

interface LinkPolicy {
  allowInternalNavigation(url: URL): boolean;
  onInternalWindowOpen?: (url: URL) => void;
  openExternal?: (address: string) => Promise<void>;
}

/** A page opens no window and never leaves its origin: outside links go to the user's browser. */
export function attachExternalLinkHandlers(
  { webContents: page }: BrowserWindow,
  origin: string,
  {
    allowInternalNavigation,
    onInternalWindowOpen,
    openExternal = (address) => shell.openExternal(address),
  }: LinkPolicy,
) {
  /** Gives an internal address back, and deals with any other. */
  function keepIfInternal(address: string): URL | null {
    if (!URL.canParse(address)) return null;
    const url = new URL(address);
    if (address === "about:blank" || url.origin === origin) return url;
    if (SAFE_EXTERNAL_PROTOCOLS.includes(url.protocol)) {
      openExternal(url.href).catch((error) => reportDiagnosticError("Opening external URL", error));
    }
    return null;
  }

  page.setWindowOpenHandler(({ url: address }) => {
    const url = keepIfInternal(address);
    if (url) onInternalWindowOpen?.(url);
    return { action: "deny" };
  });
  page.on("will-navigate", (event, address) => {
    const url = keepIfInternal(address);
    if (!url || !allowInternalNavigation(url)) event.preventDefault();
  });
}
