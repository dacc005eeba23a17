/*
 * Sends each address down both ways out of a page, a navigation and a request for a new window,
 * and checks what becomes of it. A flag left out of a row counts as false.
 */
import { expect, it, vi } from "vitest";
import { fakeWindow, PAGE_ORIGIN } from "../frame/testing/fake-window";
import { attachExternalLinkHandlers } from "./external-links";

it.each([
  { url: `${PAGE_ORIGIN}/documentation#intro`, internal: true, navigates: true },
  { url: `${PAGE_ORIGIN}/licenses`, internal: true },
  { url: "https://example.com/", leaves: true },
  { url: "http://127.0.0.1:4101/documentation", leaves: true },
  { url: "mailto:ada@example.com", leaves: true },
  { url: "file:///etc/passwd" },
  { url: "tolmira-plugin://run" },
  { url: "no address" },
])("deals with $url", ({ url, internal = false, navigates = false, leaves = false }) => {
  const window = fakeWindow();
  const [openExternal, onInternalWindowOpen] = [vi.fn(async () => {}), vi.fn()];
  attachExternalLinkHandlers(window, PAGE_ORIGIN, {
    allowInternalNavigation: ({ pathname }) => pathname === "/documentation",
    onInternalWindowOpen,
    openExternal,
  });

  const preventDefault = vi.fn();
  window.webContents.emit("will-navigate", { preventDefault }, url);
  expect(preventDefault).toHaveBeenCalledTimes(navigates ? 0 : 1);

  const requestWindow = window.webContents.setWindowOpenHandler.mock.calls[0]?.[0];
  expect(requestWindow?.({ url })).toEqual({ action: "deny" });
  expect(onInternalWindowOpen).toHaveBeenCalledTimes(internal ? 1 : 0);
  // An outside link is opened once for each of the two ways. The rows spell such addresses in
  // normal form, because the handler passes on `url.href` and not the text it was given.
  expect(openExternal.mock.calls).toEqual(leaves ? [[url], [url]] : []);
});
