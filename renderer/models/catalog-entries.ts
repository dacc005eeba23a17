/*
 * Derives what the model catalogue shows from a model's install state, download and access: which
 * models are listed, their status, actions and labels. The functions only read their arguments,
 * and the download and reinstall checks are shared, so status and actions agree on what is in
 * progress.
 */
import { isCatalogEntryInstalled } from "../../shared/model-usability";
import {
  type HuggingFaceStatus,
  isActiveDownloadStatus,
  type ModelDownloadProgress,
  type ModelView,
} from "../../shared/models";
import { formatBytes } from "../ui/format-bytes";

export const REINSTALL_REQUIRED_LABEL = "Reinstall required";

interface ModelStatus {
  tone: "active" | "warning" | "success" | "error" | "gated" | "muted";
  text: string;
}

const UNOFFERED_MODEL_IDS = ["ace-step-1.5", "ace-step-1.5-xl-turbo"];

/** Those that some page of the application can use. */
export function visibleModels(models: readonly ModelView[], { instrumentsEnabled = false }) {
  return models.filter(
    ({ id, intent }) =>
      intent !== "text-to-speech" &&
      !UNOFFERED_MODEL_IDS.includes(id) &&
      (intent !== "live-instrument" || instrumentsEnabled),
  );
}

export function isDownloading({ download }: ModelView) {
  return isActiveDownloadStatus(download.status);
}

export function needsReinstall(model: ModelView) {
  return model.installState === "stale" && !isDownloading(model);
}

/**
 * The first match wins, so the order matters. A stale model that is downloading again shows its
 * progress, not the reinstall label, and an installed one stays “Installed” even if a later
 * download failed.
 */
export function modelStatus(model: ModelView): ModelStatus {
  const { download, compatibility, gated } = model;
  if (download.status === "queued") return { tone: "active", text: "Queued" };
  if (isDownloading(model)) {
    return { tone: "active", text: `Downloading ${downloadPercent(download)}%` };
  }
  if (needsReinstall(model)) return { tone: "warning", text: REINSTALL_REQUIRED_LABEL };
  if (isCatalogEntryInstalled(model)) return { tone: "success", text: "Installed" };
  if (download.status === "failed") return { tone: "error", text: "Failed" };
  if (!compatibility.compatible) return { tone: "warning", text: "Compatibility notes" };
  return gated ? { tone: "gated", text: "Requires token" } : { tone: "muted", text: "Available" };
}

/**
 * An active download offers only cancelling. A stale model that does not count as installed offers
 * both download and removal.
 */
export function modelActions(model: ModelView) {
  const cancel = isDownloading(model);
  const isStale = model.installState === "stale";
  const isInstalled = isCatalogEntryInstalled(model);
  return { cancel, download: !cancel && !isInstalled, remove: !cancel && (isStale || isInstalled) };
}

export function downloadActionLabel({ installState, download: { status } }: ModelView) {
  if (installState === "stale") return "Reinstall model";
  return status === "failed" || status === "cancelled" ? "Retry download" : "Download";
}

/**
 * An unknown total of 0 gives 0 instead of dividing by zero. 1 of 3 bytes gives 33, and 120 of 100
 * is capped at 100.
 */
export function downloadPercent({ bytesDownloaded, bytesTotal }: ModelDownloadProgress) {
  return bytesTotal > 0 ? Math.min(100, Math.round((bytesDownloaded / bytesTotal) * 100)) : 0;
}

export function packageSizeLabel(model: ModelView) {
  // A package size of 0 falls back to the approximate one.
  const size = formatBytes(model.packageBytes || model.approximatePackageBytes);
  return model.packageBytesExact ? size : `~${size}`;
}

/** What keeps this account from downloading a gated model, if anything does. */
export function gateOf(model: ModelView, { configured, gatedAccess }: HuggingFaceStatus) {
  if (!model.gated) return null;
  if (!configured) return "token";
  // Removes scheme, host and a trailing slash, leaving “owner/name” as the key. Only an explicit
  // false reports missing terms; a repository without an entry is not held back.
  const repository = model.modelCardUrl.replace(/^https?:\/\/[^/]+\/|\/$/g, "");
  return gatedAccess?.[repository] === false ? "terms" : null;
}
