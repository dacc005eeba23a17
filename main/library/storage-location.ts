import { dirname } from "node:path";
import { applicationState } from "../frame/application-state";
import { reportDiagnosticError } from "../frame/diagnostics";
import { hasErrorCode } from "../frame/error-codes";
import type { ModelUsers } from "../models/model-users";
import { activeModelStorageBase, unresolvedModelRootForStorageBase } from "../models/storage-root";
import { StorageLocationError } from "../storage/relocation/relocation-errors";
import {
  isRealDirectory,
  reconcileStorageRelocationJournal,
} from "../storage/relocation/relocation-recovery";
import type {
  StorageLocationControllerConfig,
  StorageLocationDescriptor,
} from "../storage/relocation/storage-descriptor";
import { createStorageLocationController } from "../storage/relocation/storage-location-controller";
import { displayPathUnderHome } from "../storage/relocation/storage-volumes";
import { setSettingsUnsynced, syncSettingsToDisk } from "../storage/settings";
import { strandsAudioInputs } from "./audio-input-files";
import { isLibraryAvailable, LOOK_AGAIN_MS } from "./library-availability";
import {
  hasActiveLibraryWriters,
  isLibraryRelocationActive,
  releaseLibraryRelocation,
  reserveLibraryRelocation,
} from "./relocation-guard";
import { readLibraryRelocationJournal, writeLibraryRelocationJournal } from "./relocation-journal";
import {
  activeLibraryRootAbs,
  keepLibraryUnavailable,
  LibraryStorageUnavailableError,
  libraryRoot,
} from "./storage-root";
import { expectRecordedAudio, hasJobPathsInside, rebaseStoredJobPaths } from "./stored-job-paths";

/** Where the library lies, and how it moves. A move waits for whoever runs a model. */
export function createLibraryStorageLocation(modelUsers: ModelUsers) {
  const libraryDescriptor: StorageLocationDescriptor = {
    noun: "library",
    cleanupSubject: "The library is",
    stagingPrefix: ".Library.moving-",
    defaultRootAbs: libraryRoot.defaultRootAbs,
    rootForStorageBase: libraryRoot.rootForStorageBase,
    commitLocations(preferred, active) {
      // Fails when a destination no longer is what the journal has recorded.
      readLibraryRelocationJournal();
      setSettingsUnsynced({
        libraryStorageLocation: preferred,
        activeLibraryStorageLocation: active,
        storageRelocationJournal: null,
      });
      resumeLibrary();
    },
    syncPersistence: syncSettingsToDisk,
    reuseMatchingCopy: true,
    // Even an idle sidecar refuses every path outside the root that it was started with.
    beforeMove: () => modelUsers.stopSidecar(),
    async afterMove(destinationRoot, sourceRoot) {
      // Asked first: nothing that can fail may come between the rewrite and its way back.
      await expectRecordedAudio(dirname(dirname(destinationRoot)), [sourceRoot, destinationRoot]);
      return rebaseStoredJobPaths(destinationRoot, sourceRoot);
    },
    writeJournal: writeLibraryRelocationJournal,
    readJournal: readLibraryRelocationJournal,
    otherStorageRoots: () => [
      { noun: "model", root: unresolvedModelRootForStorageBase(activeModelStorageBase()) },
    ],
    // Files don't tell whether the default is still empty: an earlier move has left its copy there.
    mayReturnTo: async (oldRoot, defaultRoot) =>
      (await hasJobPathsInside(oldRoot)) &&
      !(await hasJobPathsInside(defaultRoot, { completed: true })) &&
      !(await strandsAudioInputs(defaultRoot, oldRoot)),
    displayPath: displayPathUnderHome,
  };

  const libraryControllerConfig: StorageLocationControllerConfig = {
    ...libraryRoot,
    descriptor: libraryDescriptor,
    reserveRelocation: reserveLibraryRelocation,
    releaseRelocation() {
      releaseLibraryRelocation();
      // What waits for a drive goes on at once if the library now lies elsewhere.
      isLibraryAvailable();
    },
    busyMessage: "Another library storage operation is already in progress.",
    assertIdle,
    retryRecovery: reconcileLibraryStorageRelocation,
    activeRootAbs: activeLibraryRootAbs,
    isUnavailableError: (error) => error instanceof LibraryStorageUnavailableError,
    measureLabel: "Measuring library storage",
  };

  const libraryStorageLocation = createStorageLocationController(libraryControllerConfig);

  /** Runs only while an interrupted move waits for a drive, and never keeps the process alive. */
  let driveWatch: NodeJS.Timeout | undefined;

  /**
   * Settles a move that was interrupted. When that needs a drive which is away, the library stays
   * unavailable, and this runs again as soon as the drive is back.
   */
  async function reconcileLibraryStorageRelocation() {
    const outcome = await reconcileStorageRelocationJournal(libraryDescriptor);
    if (outcome.status === "settled") return resumeLibrary();

    console.warn("[storage] An interrupted library move waits for a drive that is away.");
    keepLibraryUnavailable(outcome.missingBases[0]);
    watchFor(outcome.missingBases);
  }

  function watchFor(missingBases: string[]) {
    clearInterval(driveWatch);
    // Proving two trees takes long: after a failure, wait until a drive was plugged in anew.
    let failedWith = "";
    driveWatch = setInterval(() => {
      if (applicationState.applicationShuttingDown || isLibraryRelocationActive()) return;
      const returned = missingBases.filter(isRealDirectory).join();
      if (returned === failedWith) return;
      failedWith = "";
      if (returned === "") return;
      libraryStorageLocation.runRelocation(recoverWhileRunning).catch((error) => {
        if (hasErrorCode(error, "busy")) return;
        failedWith = returned;
        reportDiagnosticError("Settling an interrupted library move", error);
      });
    }, LOOK_AGAIN_MS).unref();
  }

  async function recoverWhileRunning() {
    await modelUsers.stopSidecar();
    await reconcileLibraryStorageRelocation();
  }

  function resumeLibrary() {
    clearInterval(driveWatch);
    keepLibraryUnavailable(null);
  }

  async function assertIdle({ rootReachable }: { rootReachable: boolean }) {
    const busy = (what: string) =>
      new StorageLocationError(`${what} before changing the library location.`, "busy");

    if (hasActiveLibraryWriters()) throw busy("Wait for the library file operation to finish");
    // Whoever runs a model also reads or writes the library.
    if (modelUsers.isLive()) throw busy("Stop the live instrument");
    if (rootReachable ? await modelUsers.hasUnfinishedJobs() : modelUsers.isGenerating()) {
      throw busy("Wait for generation jobs to finish or cancel them");
    }
  }

  return { libraryControllerConfig, libraryStorageLocation, reconcileLibraryStorageRelocation };
}
