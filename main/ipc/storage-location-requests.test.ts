/*
 * Runs the storage requests against a fake store, fake dialogs and a fake window, and checks which
 * questions come up and what the page is answered. `setUp` makes fresh fakes for each test, with
 * defaults that let a move succeed: the picker gives "/drive", a box answers with its first
 * button, and no setup runs. A test then overrides the step it is about, often for one call only,
 * after which the default holds again.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import type { BrowserWindow } from "#desktop";
import type { StorageRelocationResult } from "../../shared/storage-location";
import { applicationState } from "../frame/application-state";
import { StorageLocationError } from "../storage/relocation/relocation-errors";
import { failWith, fileSystemError } from "../storage/testing/fake-store";
import {
  type StorageLocationRequestOptions as Options,
  StorageLocationRequests,
} from "./storage-location-requests";

const UPDATED: StorageRelocationResult = { status: "updated", moved: true, cleanupWarning: null };
const SETUP_RUNS = { status: "failed", message: "Cancel setup before changing storage." };

function setUp() {
  // The estimate of 536,870,912 bytes is 512 times 1,048,576, which the picker's message has to
  // show as "512 MB".
  const store = {
    moveEstimate: vi.fn(() => ({ storedBytes: 1, requiredBytes: 536_870_912 })),
    select: vi.fn<Options["store"]["select"]>(async () => UPDATED),
    reset: vi.fn(async () => UPDATED),
    useDefaultFolder: vi.fn(async () => UPDATED),
    assertUnreachable: vi.fn(),
  };
  // The rest parameter gives the recorded calls a type with more than one argument, so a test can
  // read the dialog's options at index 1.
  const picker = vi.fn(async (..._: unknown[]) => ({ canceled: false, filePaths: ["/drive"] }));
  const box = vi.fn(async (..._: unknown[]) => ({ response: 0, checkboxChecked: false }));
  const isSetupRunning = vi.fn(() => false);
  const send = vi.fn();
  const window = {
    isDestroyed: () => false,
    webContents: { isDestroyed: () => false, send },
  } as unknown as BrowserWindow;
  const requests = new StorageLocationRequests({
    store,
    isSetupRunning,
    progressChannel: "progress",
    dialogs: { showOpenDialog: picker, showMessageBox: box },
    texts: {
      pickerTitle: "Choose",
      pickerButtonLabel: "Use",
      moveNoun: "the current models",
      chooseAnotherMessage: "Choose another.",
      useDefaultMessage: "Use the default?",
      leftBehindDetail: "They stay there.",
    },
  });
  // Button 1 is Cancel in both boxes. It is pressed for one box only, and the next box is
  // confirmed again.
  const pressCancel = () => box.mockResolvedValueOnce({ response: 1, checkboxChecked: false });
  return { requests, window, store, picker, box, pressCancel, isSetupRunning, send };
}

describe("choosing a location", () => {
  it("moves to the picked folder, whether or not the page takes the progress", async () => {
    const { requests, window, store, picker, send } = setUp();
    const progress = { phase: "copying", completedBytes: 1, totalBytes: 2 } as const;
    // Every progress message now throws on its way to the page. The move must still end as
    // updated.
    send.mockImplementation(failWith(new Error("The page has crashed.")));
    // The fake reports once. The listener returns undefined, so `??` goes on to `UPDATED`.
    store.select.mockImplementation(async (_folder, report) => report?.(progress) ?? UPDATED);

    expect(await requests.select(window)).toEqual(UPDATED);
    expect(picker.mock.lastCall?.[1]).toMatchObject({
      message: "Choose a location with at least 512 MB of free space.",
    });
    expect(store.select.mock.lastCall?.[0]).toBe("/drive");
    expect(send).toHaveBeenCalledWith("progress", progress);
  });

  it("offers another location for as long as the picked one is too small", async () => {
    const { requests, window, store, picker, box, pressCancel } = setUp();
    // The numbers sit at the border between the units. 1,610,612,736 bytes are 1.5 times
    // 1,073,741,824 and show as "1.5 GB". 1,073,741,823 is one byte short of a full unit, so it
    // stays in MB and rounds to "1024 MB".
    const space = { requiredBytes: 1_610_612_736, availableBytes: 1_073_741_823 };
    // Rejects on every call, so only the Cancel in the second box ends the loop.
    store.select.mockRejectedValue(new StorageLocationError("Too small.", "disk", space));
    box.mockResolvedValueOnce({ response: 0, checkboxChecked: false });
    pressCancel();

    expect(await requests.select(window)).toEqual({ status: "cancelled" });
    expect(picker).toHaveBeenCalledTimes(2);
    expect(box.mock.lastCall?.[1]).toMatchObject({
      detail:
        "The selected location has 1024 MB free, but Tolmira needs at least 1.5 GB to copy the current models. Choose a folder on a drive with more available space, such as an external hard drive.",
    });
  });

  // The first error has the code "disk" but no byte counts, so its own message is the answer and
  // no other location is offered. The second is known by its file system code. The third is of no
  // known kind, so its text, here a path, must not reach the page.
  it.each([
    [new StorageLocationError("Too small.", "disk"), "Too small."],
    [fileSystemError("ENOSPC"), "The destination ran out of space. The original files were kept."],
    [
      new Error("/a/private/path"),
      "The storage move failed. The original files were kept. See the application log for details.",
    ],
  ])("answers the failure '%s' with a sentence for the user", async (failure, message) => {
    const { requests, window, store } = setUp();
    store.select.mockRejectedValue(failure);
    expect(await requests.select(window)).toEqual({ status: "failed", message });
  });

  it("starts no move after a dismissed picker, or when setup or a quit began meanwhile", async () => {
    const { requests, window, store, picker, isSetupRunning } = setUp();
    picker.mockResolvedValueOnce({ canceled: true, filePaths: [] });
    expect(await requests.select(window)).toEqual({ status: "cancelled" });

    // False answers the check before the picker and true the one after it, so this setup begins
    // while the picker is open.
    isSetupRunning.mockReturnValueOnce(false).mockReturnValueOnce(true);
    expect(await requests.select(window)).toEqual(SETUP_RUNS);

    // An async method runs up to its first `await` at once. The call has therefore passed its
    // first shutdown check and waits for the picker when the flag is set, and the second check
    // rejects it.
    const asked = requests.select(window);
    applicationState.applicationShuttingDown = true;
    // The flag belongs to the whole module. It is put back even if an expectation fails, or later
    // tests would be refused as well.
    onTestFinished(() => void Object.assign(applicationState, { applicationShuttingDown: false }));
    await expect(asked).rejects.toThrow("Tolmira is shutting down.");
    expect(store.select).not.toHaveBeenCalled();
  });
});

it.each(["select", "reset", "useDefaultFolder"] as const)(
  "refuses %s without a dialog while setup runs",
  async (request) => {
    const { requests, window, picker, box, isSetupRunning } = setUp();
    isSetupRunning.mockReturnValue(true);

    expect(await requests[request](window)).toEqual(SETUP_RUNS);
    expect([...picker.mock.calls, ...box.mock.calls]).toEqual([]);
  },
);

it("uses the default folder only for a missing drive, and only after a yes", async () => {
  const { requests, window, store, box, pressCancel } = setUp();
  // Overrides one call only. The first request fails at this check, the second meets the pressed
  // Cancel, and the third meets neither and goes through.
  store.assertUnreachable.mockImplementationOnce(failWith(new Error("It is there.")));
  expect(await requests.useDefaultFolder(window)).toMatchObject({ status: "failed" });
  expect(box).not.toHaveBeenCalled();

  pressCancel();
  expect(await requests.useDefaultFolder(window)).toEqual({ status: "cancelled" });
  // Has to stand before the third request, which does call the store.
  expect(store.useDefaultFolder).not.toHaveBeenCalled();

  expect(await requests.useDefaultFolder(window)).toEqual(UPDATED);
});
