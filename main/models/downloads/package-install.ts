/*
 * Installs a model's package in a fixed order: check the storage, resolve the files from the lock,
 * check the machine, fetch the files one after another, then write the manifest that commits them.
 * Until that manifest is written the new generation counts as uncommitted, and a failure discards
 * it. Older generations are pruned only after the commit. Progress leaves through the job's report
 * callback, while byte counts flow separately into the transfer meter.
 */
import { errorMessage } from "../../../shared/errors";
import type { ModelDownloadProgress, SystemInfo } from "../../../shared/models";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isDiskFull } from "../../frame/storage-errors";
import type { CatalogModel } from "../catalog-model";
import { getModelLockEntry } from "../lock";
import { artifactsOf, type PlannedArtifact, totalSize } from "../lock-format";
import {
  assertModelStorageHardLinks,
  ModelStorageHardLinksRequiredError,
} from "../store/hard-link-probe";
import { buildManifest, readManifest } from "../store/install-manifest";
import {
  discardUncommittedSnapshotGeneration,
  gcUnreferencedBlobs,
  pruneSnapshotGenerations,
  removeModelInstall,
} from "../store/store-cleanup";
import { ensureModelDirs, writeManifestAtomic } from "../store/store-commit";
import { modelRootAbs, type SnapshotGeneration } from "../store/store-paths";
import { evaluateCompatibility } from "../system-info";
import { downloadArtifact } from "./artifact-transfer";
import { DownloadError, throwIfCancelled } from "./download-error";
import { type DownloadTransfer, trackDownloadTransfer } from "./download-transfer";
import { abortableFetch, type HubAccess } from "./hub-client";

/** What one install needs of the job that runs it. */
interface PackageInstall {
  model: CatalogModel;
  /**
   * A function and not a value, so that the free disk is read when the install starts.
   */
  readSystem(): SystemInfo;
  hub: HubAccess;
  signal: AbortSignal;
  /**
   * Fed with every body chunk of a successful answer, and reset whenever a file starts connecting.
   */
  transfer: DownloadTransfer;
  /** The model had a folder before the job, so a failure must not take it away. */
  hadModelStorage: boolean;
  /**
   * Takes only the fields that change, so a caller has to merge them into what it already holds.
   */
  report(change: Partial<ModelDownloadProgress>): void;
}

/**
 * Fetches, verifies and commits a model's package. When it fails, it has first removed whatever it
 * left uncommitted, and an earlier install is as it was.
 */
export async function installPackage(install: PackageInstall) {
  const { model, signal, report } = install;
  // This and the lock check stand outside the try, so a failure here touches nothing in the store.
  assertUsableModelStorage();
  const artifacts = resolvePackageArtifacts(model);
  const generation = { modelId: model.id, lockDigest: getModelLockEntry(model.id).lockDigest };
  try {
    // Comes before the folders are made, so a package that can't fit leaves no new ones behind.
    assertMachineFits(install, totalSize(artifacts));
    ensureModelDirs(model.id);
    await fetchArtifacts(artifacts, generation, install);

    // The last file may finish just as the job is cancelled. Without this check the job would
    // still announce that it is finalizing.
    throwIfCancelled(signal);
    report({ status: "finalizing", activity: "finalizing" });
    await writeManifestAtomic(model.id, buildManifest(generation, artifacts), signal);
  } catch (error) {
    tidyUp(`Failed model install cleanup ${model.id} failed`, () => {
      // The order matters: the generation goes first, so that blobs only it referred to can be
      // collected. The whole folder goes only when this job created it and no manifest is there.
      // Otherwise just the unreferenced blobs are removed.
      discardUncommittedSnapshotGeneration(generation);
      if (!install.hadModelStorage && !readManifest(model.id)) removeModelInstall(model.id);
      else gcUnreferencedBlobs();
    });
    // A full disk can show up in any step above, so it is translated here, once, into the message
    // the check beforehand gives. Other errors pass unchanged.
    throw isDiskFull(error) ? noRoomError(totalSize(artifacts)) : error;
  }
  // The manifest is in place by now, so a failure to prune is only reported and the install still
  // counts as done.
  tidyUp(`Model snapshot cleanup ${model.id} failed`, () => pruneSnapshotGenerations(generation));
}

/** The files of a package in download order. The lock alone says what they are. */
export function resolvePackageArtifacts(model: CatalogModel): PlannedArtifact[] {
  const entry = lockEntryOf(model);
  // The comparison depends on order: the same repositories listed differently in lock and catalog
  // are refused.
  const repos = (sources: readonly { repo: string }[]) => sources.map(({ repo }) => repo).join(" ");
  if (repos(entry.sources) !== repos(model.sources)) {
    throw new DownloadError(
      `Model lock sources do not match the catalog for ${model.id}.`,
      "validation",
    );
  }
  // The NUL keeps repository and path apart, so files are grouped by repository and then ordered
  // by path.
  const sortKey = ({ repo, path }: PlannedArtifact) => `${repo}\0${path}`;
  return artifactsOf(entry).sort((a, b) => sortKey(a).localeCompare(sortKey(b)));
}

export function assertUsableModelStorage() {
  try {
    assertModelStorageHardLinks(modelRootAbs());
  } catch (error) {
    // Only the missing hard link support becomes a validation error. Anything else is unexpected
    // and keeps its own type.
    if (!(error instanceof ModelStorageHardLinksRequiredError)) throw error;
    throw new DownloadError(error.message, "validation");
  }
}

/**
 * Each division by 1024 drops the smallest unit, so the first one left fits the value. For
 * 1,536,000 bytes the value goes to 1500 KB, then to 1.46 MB, and the answer is "1.5 MB". From 10
 * upwards the decimal is left out.
 */
export function formatBytes(bytes: number) {
  if (bytes < 1024) return `${bytes} B`;
  const units = ["KB", "MB", "GB", "TB"];
  let value = bytes / 1024;
  for (; value >= 1024 && units.length > 1; units.shift()) value /= 1024;
  return `${value.toFixed(value >= 10 ? 0 : 1)} ${units[0]}`;
}

async function fetchArtifacts(
  artifacts: PlannedArtifact[],
  generation: SnapshotGeneration,
  { hub, signal, transfer, report }: PackageInstall,
) {
  // The abortable fetch is inside and the counter outside: the signal ends the wait for an answer,
  // and bytes count as the body is read.
  const fetch = trackDownloadTransfer(abortableFetch(signal, hub.fetch), (bytes) =>
    transfer.received(bytes),
  );
  throwIfCancelled(signal);
  report({ status: "downloading", bytesTotal: totalSize(artifacts), filesTotal: artifacts.length });

  // Sum of the locked sizes of the files already done. With files of 300 and 200 bytes, 50 bytes
  // into the second one the report says 350.
  let finishedBytes = 0;
  for (const [index, artifact] of artifacts.entries()) {
    throwIfCancelled(signal);
    report({
      currentFile: `${artifact.repo}/${artifact.path}`,
      currentFileBytesTotal: artifact.size,
    });
    await downloadArtifact(artifact, {
      generation,
      hub: { ...hub, fetch },
      signal,
      onProgress(bytes) {
        report({ currentFileBytesDownloaded: bytes, bytesDownloaded: finishedBytes + bytes });
      },
      onActivity(activity) {
        // A new connection starts a new measurement, or the time spent between files would pull
        // the speed down.
        if (activity === "connecting") transfer.reset();
        report({ activity });
      },
    });
    finishedBytes += artifact.size;
    // Clears the current file, so nothing of it shows between two files. The total in
    // bytesDownloaded stays as last reported.
    report({
      filesCompleted: index + 1,
      currentFile: null,
      currentFileBytesDownloaded: 0,
      currentFileBytesTotal: 0,
    });
  }
}

/** Asked again when the job's turn has come: the disk may have filled while it waited. */
function assertMachineFits({ model, readSystem }: PackageInstall, packageBytes: number) {
  const system = readSystem();
  const { compatible, reasons } = evaluateCompatibility(model, system);
  if (!compatible) throw new DownloadError(reasons.join(" "), "incompatible");
  // A disk with exactly the package's size free passes. The model's own requirements were judged
  // just before and fail with a different code.
  if (system.freeDiskBytes < packageBytes) throw noRoomError(packageBytes);
}

function noRoomError(packageBytes: number) {
  const size = formatBytes(packageBytes);
  return new DownloadError(`Not enough free disk for a ${size} package.`, "disk");
}

function lockEntryOf(model: CatalogModel) {
  try {
    return getModelLockEntry(model.id);
  } catch (error) {
    // A missing entry ends the job like any other mismatch between lock and catalog, with the
    // lock's own message.
    throw new DownloadError(errorMessage(error), "validation");
  }
}

/** What a failed clean-up leaves, the next one takes; it never changes how the job ends. */
function tidyUp(scope: string, cleanUp: () => void) {
  try {
    cleanUp();
  } catch (error) {
    reportDiagnosticError(scope, error);
  }
}
