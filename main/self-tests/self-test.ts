import type { BrowserWindow } from "#desktop";
import type { LocalApiServerOptions } from "../frame/server";

/** What the start-up does differently for a self-test, and the test itself. */
export interface SelfTest {
  name: string;
  /** If so the window waits for the sidecar. If not, none is started. */
  needsSidecar: boolean;
  /** Where the main window opens, in place of Home. */
  pagePath?: string;
  routers?: LocalApiServerOptions["routers"];
  /** Answers what it has found, or throws. `checkpoint` throws once a quit was asked for. */
  verify(checkpoint: () => void): Promise<object>;
}

/**
 * Runs a function in the window's page, as a user's gesture. It travels as text, so it can use
 * nothing of the module around it.
 */
export function inPage<Args extends unknown[], Result>(
  window: BrowserWindow,
  script: (...args: Args) => Result,
  ...args: Args
) {
  const call = `(${script})(...${JSON.stringify(args)})`;
  return window.webContents.executeJavaScript(call, true) as Promise<Awaited<Result>>;
}
