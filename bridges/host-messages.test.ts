import { expect, it, vi } from "vitest";

const invoke = vi.fn();
vi.stubGlobal("desktopBridge", { ipcRenderer: { invoke } });
const { ask } = await import("./host-messages");

it.each([
  ["Name a folder: not a file.", "Name a folder: not a file."],
  [
    "Error invoking remote method 'select-folder': StorageLocationError: Name a folder: not a file.",
    "Name a folder: not a file.",
  ],
])("passes on the host's own words of: %s", async (thrown, message) => {
  invoke.mockRejectedValue(new Error(thrown));
  await expect(ask("select-folder")).rejects.toThrow(new Error(message));
});
