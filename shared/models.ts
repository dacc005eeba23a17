/** Names a local model of the catalog or a cloud model. Compared exactly. */
export type ModelId = string;

export type ModelIntent =
  "loops-and-sfx" | "live-instrument" | "song-and-vocals" | "text-to-speech" | "prompt-assist";

/** What the catalog says about a model, as far as pages may see it. */
export interface ModelDescription {
  id: ModelId;
  name: string;
  shortName: string;
  intent: ModelIntent;
  /** The model's own one-line role, not the label of its group. */
  intentLabel: string;
  summary: string;
  capabilities: readonly string[];
  limitations: readonly string[];
  outputFormat: string;
  maxDuration?: string;
  parametersLabel: string;
  estimatedMemoryGb: number;
  approximatePackageBytes: number;
  /** Downloading needs a Hugging Face token with access to the repository. */
  gated: boolean;
  licenseName: string;
  licenseUrl: string;
  termsUrls: readonly string[];
  sourceUrl: string;
  modelCardUrl: string;
  packageContents: readonly string[];
}

export interface ModelView extends ModelDescription {
  packageBytes: number;
  packageBytesExact: boolean;
  storagePath: string;
  installed: boolean;
  installState: "missing" | "stale" | "installed";
  staleReason: string | null;
  installedAt: string | null;
  installedBytes: number | null;
  compatibility: ModelCompatibility;
  hardwareRecommendation: HardwareRecommendation | null;
  download: ModelDownloadProgress;
}

export interface ModelCatalogResponse {
  system: SystemInfo;
  intents: { id: ModelIntent; label: string }[];
  models: ModelView[];
  huggingFace: HuggingFaceStatus;
}

export interface SystemInfo {
  platform: string;
  arch: string;
  isAppleSilicon: boolean;
  /** The processor's brand text, such as "Apple M2 Max". */
  chipFamily: string | null;
  totalMemoryBytes: number;
  freeMemoryBytes: number;
  /** At the model root; 0 when the volume can't be examined. */
  freeDiskBytes: number;
  /** For display: the home folder reads "~". */
  modelRoot: string;
}

export interface ModelCompatibility {
  compatible: boolean;
  reasons: string[];
}

export interface HardwareRecommendation {
  status: "recommended" | "supported" | "unavailable";
  reason: string;
}

export interface HuggingFaceIdentity {
  name: string;
  /** Only user accounts have one. */
  fullname?: string;
}

export interface HuggingFaceStatus {
  encryptionAvailable: boolean;
  configured: boolean;
  identity: HuggingFaceIdentity | null;
  /** Whether the account may download each gated repository, where that has been asked. */
  gatedAccess: Record<string, boolean> | null;
  error: string | null;
}

export type ModelDownloadStatus =
  | "idle"
  | "queued"
  | "resolving"
  | "downloading"
  | "finalizing"
  | "installed"
  | "failed"
  | "cancelled";

export type ModelDownloadActivity = "verifying" | "connecting" | "downloading" | "finalizing";

export type DownloadErrorCode =
  "not_found" | "auth" | "busy" | "incompatible" | "disk" | "validation" | "hub" | "cancelled";

export interface ModelDownloadProgress {
  modelId: ModelId;
  status: ModelDownloadStatus;
  bytesDownloaded: number;
  bytesTotal: number;
  /** "<repository>/<path>" */
  currentFile: string | null;
  activity: ModelDownloadActivity | null;
  bytesPerSecond: number;
  currentFileBytesDownloaded: number;
  currentFileBytesTotal: number;
  filesCompleted: number;
  filesTotal: number;
  error: string | null;
  updatedAt: string;
  /** Only on a job that failed. */
  errorCode?: DownloadErrorCode;
}

export function isActiveDownloadStatus(status: ModelDownloadStatus) {
  return ["queued", "resolving", "downloading", "finalizing"].includes(status);
}
