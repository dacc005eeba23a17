import { expect, it, vi } from "vitest";
import type { BrowserWindow } from "#desktop";
import { fakeWindow } from "../frame/testing/fake-window";
import { SecondaryWindowRegistry } from "./secondary-window-registry";

it("opens one window for requests that meet, shows it once loaded, and restores it later", async () => {
  const registry = new SecondaryWindowRegistry();
  const window = fakeWindow();
  const create = vi.fn(() => window);
  const load = vi.fn(async () => {
    await Promise.resolve();
    expect(window.show).not.toHaveBeenCalled();
  });
  const open = () => registry.open("about", create, load);

  expect(await Promise.all([open(), open()])).toEqual([window, window]);
  window.isMinimized.mockReturnValue(true);
  await open();
  expect([create, load, window.restore].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
});

it.each([
  { load: () => Promise.reject(new Error("No page")), message: "No page" },
  {
    load: async (window: BrowserWindow) => window.destroy(),
    message: "Secondary window was destroyed while opening: about",
  },
])("leaves nothing behind after '$message', and can open again", async ({ load, message }) => {
  const registry = new SecondaryWindowRegistry();
  const [failed, next] = [fakeWindow(), fakeWindow()];
  await expect(registry.open("about", () => failed, load)).rejects.toThrow(message);
  expect(failed.isDestroyed()).toBe(true);
  expect(await registry.open("about", () => next, next.loadURL)).toBe(next);
});
