import type { BrowserWindow } from "#desktop";
import { openRendererUrl } from "../frame/application-state";
import { isRoleRoute, rolePath, type SecondaryRole } from "../frame/trusted-renderers";
import { runMenuCommand } from "../native/menu";
import {
  type ApplicationWindowOptions,
  createApplicationWindow,
  loadFirstPage,
  preserveWindowTitle,
} from "./application-windows";
import { SecondaryWindowRegistry } from "./secondary-window-registry";

const PANEL = {
  width: 560,
  minWidth: 480,
  minHeight: 560,
  resizable: false,
  maximizable: false,
  fullscreenable: false,
};
const READER = { width: 1000, minWidth: 760, minHeight: 560 };

const SECONDARY_WINDOWS = {
  about: { ...PANEL, height: 600, noun: "About", title: "About Tolmira", bridge: "theme" },
  feedback: { ...PANEL, height: 620, noun: "feedback", title: "Send Feedback", bridge: "feedback" },
  documentation: {
    ...READER,
    height: 700,
    noun: "documentation",
    title: "Tolmira Documentation",
    bridge: "theme",
  },
  licenses: {
    ...READER,
    height: 720,
    noun: "license",
    title: "Tolmira Open Source Licenses",
    bridge: "theme",
  },
} satisfies Record<SecondaryRole, Partial<ApplicationWindowOptions> & { noun: string }>;

export const secondaryWindows = new SecondaryWindowRegistry();

/** Opens the window, or brings it forward when it is open. */
export async function openSecondaryWindow(role: SecondaryRole): Promise<void> {
  const { noun, ...options } = SECONDARY_WINDOWS[role];
  const rendererUrl = openRendererUrl();
  if (!rendererUrl) throw new Error(`Tolmira is not accepting new ${noun} windows`);
  const address = new URL(rolePath(role), rendererUrl);

  function create() {
    const window: BrowserWindow = createApplicationWindow({
      ...options,
      role,
      origin: address.origin,
      show: false,
      center: true,
      menuActions: ["close"],
      onInternalWindowOpen: role === "about" ? (url) => handOverToLicenses(window, url) : undefined,
    });
    preserveWindowTitle(window, options.title);
    return window;
  }
  await secondaryWindows.open(role, create, (window) => loadFirstPage(window, address.href));
}

/** The About page has no bridge member for this: it asks to open the address in a new window. */
function handOverToLicenses(aboutWindow: BrowserWindow, url: URL) {
  if (!isRoleRoute("licenses", url) || url.hash) return;
  runMenuCommand("Opening license notices from the About window", async () => {
    await openSecondaryWindow("licenses");
    if (!aboutWindow.isDestroyed()) aboutWindow.close();
  });
}
