export type UpdateStatus =
  | "idle"
  | "disabled"
  | "checking"
  | "current"
  | "available"
  | "downloading"
  | "downloaded"
  | "installing"
  | "error";

export interface UpdateRelease {
  version: string;
  notes: string;
  /** The size of the archive. */
  bytes: number;
}

export interface UpdateState {
  status: UpdateStatus;
  currentVersion: string;
  /** A failed check clears it, a failed download keeps it. */
  release: UpdateRelease | null;
  /** From 0 to 100 while downloading. */
  progress: number | null;
  /** A sentence for the user. */
  error: string | null;
  /** The last successful check, in ISO 8601. */
  checkedAt: string | null;
  /** How often the menu asked the present main window to show the updates dialog. */
  dialogRequest: number;
  /** Disabled only because this build was given no feed. */
  noFeed?: true;
}

export const NO_UPDATE_FEED = "This build has no update feed, so it can’t check for updates.";

export function updateCanCheck({ status }: UpdateState): boolean {
  return status === "idle" || status === "current" || status === "available" || status === "error";
}

export function updateCanDownload({ status, release }: UpdateState): boolean {
  return release !== null && (status === "available" || status === "error");
}
