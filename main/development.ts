/*
 * Helpers for running the app in development: one validates the page server's address, one sets
 * the Dock icon, and one turns termination signals into a quit request. A bad address throws,
 * while a problem with the icon ends in a warning.
 */
import { existsSync } from "node:fs";
import { errorMessage } from "../shared/errors";

const DEVELOPMENT_TERMINATION_SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** The origin of the development page server, which will be handed the access token. */
export function developmentRendererUrl(address = process.env.TOLMIRA_DEV_RENDERER_URL): string {
  if (!address) throw new Error("Tolmira development renderer identity is missing");
  const url = new URL(address);
  const isLoopbackRoot =
    url.protocol === "http:" && url.hostname === "127.0.0.1" && url.pathname === "/";
  if (!isLoopbackRoot || !url.port || url.search || url.hash) {
    throw new Error("Tolmira development renderer URL is invalid");
  }
  return url.origin;
}

export function applyDevelopmentDockIcon(
  dock: { setIcon(path: string): void } | undefined,
  iconPath: string,
  warn: (message: string) => void = console.warn,
) {
  if (!dock) return warn("Development Dock API is unavailable");
  if (!existsSync(iconPath)) return warn(`Development Dock icon is missing: ${iconPath}`);
  try {
    dock.setIcon(iconPath);
  } catch (error) {
    warn(`Development Dock icon could not be applied: ${errorMessage(error)}`);
  }
}

export function installDevelopmentTerminationHandlers(
  runtime: Pick<NodeJS.Process, "on">,
  requestQuit: () => void,
) {
  // A listener replaces Node's default of ending the process, so the process lives on until
  // requestQuit ends it. A repeated signal calls it again.
  for (const signal of DEVELOPMENT_TERMINATION_SIGNALS) runtime.on(signal, () => requestQuit());
}
