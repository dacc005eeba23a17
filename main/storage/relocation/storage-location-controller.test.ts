/*
 * Runs the controller against real folders and checks what each call returns, what it records and
 * when it refuses. The outcome is read from the state that `fakeStore` hands out: the preferred
 * and active place, where stored paths point, and whether the store is reserved. Two helpers build
 * on each other: one brings a store to a drive, the next takes that drive away.
 */
import { linkSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import { failWith, fakeStore, SOME_FILES } from "../testing/fake-store";
import { readTree, writeTree } from "../testing/trees";
import { COPY_HEADROOM_BYTES, destinationPlan } from "./destination-plan";
import { createStorageLocationController } from "./storage-location-controller";

/**
 * A move leaves the old copy behind. It is removed here, because a later reset would find it in
 * the default folder.
 */
async function storeOnDrive() {
  const store = fakeStore();
  await store.controller.select(store.drive);
  rmSync(store.sourceRoot, { recursive: true });
  return store;
}

async function storeOnMissingDrive() {
  const store = await storeOnDrive();
  rmSync(store.drive, { recursive: true });
  return store;
}

describe("the settings view", () => {
  it("counts every file once, and says when it met something it can't count", async () => {
    const { controller, sourceRoot } = fakeStore({ "a/b.wav": "12345", ".DS_Store": "12" });
    linkSync(join(sourceRoot, "a/b.wav"), join(sourceRoot, "twin.wav"));

    // The view counts 5 + 2 = 7 bytes: the twin is a second name of the same five, and the Finder
    // file takes up space too.
    expect(await controller.settingsView()).toEqual({
      preference: "default",
      selectedLocation: sourceRoot,
      activeLocation: sourceRoot,
      activeLocationAvailable: true,
      defaultLocation: sourceRoot,
      pendingDefaultMove: false,
      storedBytes: 7,
      storedBytesExact: true,
      freeBytes: expect.toSatisfy((bytes) => bytes > 0),
    });
    // The estimate comes from the inventory, which skips the Finder file, so 5 bytes remain to
    // copy.
    expect(controller.moveEstimate()).toEqual({
      storedBytes: 5,
      requiredBytes: 5 + COPY_HEADROOM_BYTES,
    });

    // An inventory throws at a link, but the view must still open: it keeps its 7 bytes and calls
    // them inexact.
    symlinkSync("/", join(sourceRoot, "link"));
    const view = await controller.settingsView();
    expect(view).toMatchObject({ storedBytes: 7, storedBytesExact: false });
  });
});

describe("one move at a time", () => {
  it("refuses a move of any other store, and lets the shutdown wait", async () => {
    const [library, models] = [fakeStore(), fakeStore()];
    const first = createStorageLocationController(library.config);
    const second = createStorageLocationController(models.config);

    // `select` takes the lock before its first await, so the second store is refused however
    // little of this move is done.
    const move = first.select(library.drive);
    await expect(second.select(models.drive)).rejects.toMatchObject({
      code: "busy",
      message: "Another storage location change is already in progress.",
    });
    // `runRelocation` began waiting on the same promise earlier, so the reservations are already
    // given back when this continues.
    await first.waitForRelocation();
    expect(library.state).toMatchObject({ active: library.drive, reserved: false });
    expect(await second.select(models.drive)).toMatchObject({ moved: true });
    await move;
  });

  it("asks whether the store is idle only while it is reserved, and recovers from a no", async () => {
    const { controller, config, drive, state } = fakeStore();
    state.reserved = true;
    // This refusal comes before the shared lock is taken; otherwise the calls below would fail as
    // busy.
    await expect(controller.select(drive)).rejects.toThrow("The store is busy.");
    state.reserved = false;

    vi.spyOn(config, "assertIdle").mockImplementationOnce(() => {
      throw new Error(`Not idle; reserved: ${state.reserved}`);
    });
    // `select` has set the running promise by the time `waitForRelocation` reads it, so both fail
    // with the same error.
    const refusals = await Promise.allSettled([
      controller.select(drive),
      controller.waitForRelocation(),
    ]);
    const refusal = { reason: { message: "Not idle; reserved: true" } };
    expect(refusals).toMatchObject([refusal, refusal]);
    expect(await controller.select(drive)).toMatchObject({ moved: true });
  });
});

describe("a reset", () => {
  it("moves the store back", async () => {
    const { controller, sourceRoot, state } = await storeOnDrive();

    expect(await controller.reset()).toMatchObject({ status: "updated", moved: true });
    expect(state).toMatchObject({ preferred: null, active: null, pathsPointAt: sourceRoot });
    expect(readTree(sourceRoot)).toEqual(SOME_FILES);
  });

  it("names the copy that an earlier move left in the way, and where the store is now", async () => {
    const { controller, drive, sourceRoot, destinationRoot } = fakeStore();
    await controller.select(drive);
    writeTree(destinationRoot, { "new.wav": "" });

    await expect(controller.reset()).rejects.toThrow(
      `${sourceRoot} still holds the copy that an earlier move left there. The current library files are in ${destinationRoot}.`,
    );
  });

  it("waits for a drive that is away", async () => {
    const { controller, destinationRoot } = await storeOnMissingDrive();

    expect(await controller.reset()).toMatchObject({
      status: "deferred",
      reason: "unavailable",
      requiredBytes: 0,
    });
    // The wish for the default is recorded while the active place still names the drive. That pair
    // makes the move pending.
    expect(await controller.settingsView()).toMatchObject({
      preference: "default",
      pendingDefaultMove: true,
      activeLocation: destinationRoot,
      activeLocationAvailable: false,
      storedBytes: 0,
      storedBytesExact: false,
      freeBytes: 0,
    });
  });

  it("waits for free space, and the store stays in use", async () => {
    const { config, drive, state } = await storeOnDrive();
    // Keeps the real plan but replaces its free space by 9 bytes, too few for the 400,005 and the
    // headroom.
    const controller = createStorageLocationController(config, {
      planMove: (...given) => ({ ...destinationPlan(...given), availableBytes: 9 }),
    });

    expect(await controller.reset()).toEqual({
      status: "deferred",
      reason: "space",
      requiredBytes: 400_005 + COPY_HEADROOM_BYTES,
      availableBytes: 9,
    });
    expect(state).toMatchObject({ preferred: null, active: drive, reserved: false });
  });
});

describe("using the default folder", () => {
  it("leaves a missing drive, and the stored paths as they are", async () => {
    const { controller, destinationRoot, state } = await storeOnMissingDrive();

    expect(await controller.useDefaultFolder()).toMatchObject({ status: "updated", moved: false });
    expect(state).toMatchObject({ preferred: null, active: null, pathsPointAt: destinationRoot });
  });

  it("never leaves a drive that can be reached, also not one that recovery has just found", async () => {
    const { controller, config, drive, state } = await storeOnDrive();
    await expect(controller.useDefaultFolder()).rejects.toMatchObject({ code: "validation" });

    rmSync(drive, { recursive: true });
    // Recovery brings the drive back after the first check has passed, so it is the second check
    // that keeps the store there.
    config.retryRecovery = async () => void writeTree(drive, {});
    await controller.useDefaultFolder();
    expect(state.active).toBe(drive);
  });

  it("asks for a restart when the change can't be made durable", async () => {
    const { controller, descriptor, state } = await storeOnMissingDrive();
    // The new locations are already committed when this sync fails, so the store has to stay
    // reserved.
    descriptor.syncPersistence = failWith(new Error("EIO"));

    await expect(controller.useDefaultFolder()).rejects.toThrow("Restart Tolmira");
    expect(state.reserved).toBe(true);
  });
});
