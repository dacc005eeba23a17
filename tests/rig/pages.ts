import type { Locator, Page } from "playwright-core";
import type { Application } from "./application";

/** Loads an address in the main window, and waits for its heading. */
export async function visit({ mainWindow, api }: Application, path: string) {
  await mainWindow.goto(api.session.baseUrl + path);
  await mainWindow.locator("h1").waitFor();
  return mainWindow;
}

/** From now on the page gets this answer to a GET of the path, in place of the host's. */
export async function answerInstead(page: Page, path: string, json: unknown, status = 200) {
  await page.route(`**${path}`, (route) =>
    route.request().method() === "GET" ? route.fulfill({ status, json }) : route.fallback(),
  );
}

/** A quick one, however busy the machine is. */
export async function doubleClick(control: Locator) {
  await control.hover();
  await beforeAnimations(control.page(), () => control.dblclick());
}

/** Holds the page's animations at their beginning, as if `act` took no time. */
export async function beforeAnimations(page: Page, act: () => Promise<void>) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Animation.enable");
  await devTools.send("Animation.setPlaybackRate", { playbackRate: 0 });
  await act();
  await devTools.send("Animation.setPlaybackRate", { playbackRate: 1 });
  await devTools.detach();
}

/** Presses Tab until the control has the focus, as someone without a mouse would. */
export async function tabTo(control: Locator, key: "Tab" | "Shift+Tab" = "Tab") {
  await control.waitFor();
  for (let presses = 0; presses < 60; presses++) {
    if (await hasFocus(control)) return;
    await control.page().keyboard.press(key);
  }
  throw new Error(`The keyboard can't reach ${control}.`);
}

export function hasFocus(control: Locator) {
  return control.evaluate((element) => element === document.activeElement);
}
