import type { DownloadErrorCode } from "../../../shared/models";

/** A model operation failed, and the message is meant for the user. */
export class DownloadError extends Error {
  override name = "DownloadError";

  constructor(
    message: string,
    readonly code: DownloadErrorCode,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

export const DOWNLOAD_CANCELLED = "Download cancelled.";

export function throwIfCancelled(signal: AbortSignal) {
  if (signal.aborted) throw new DownloadError(DOWNLOAD_CANCELLED, "cancelled");
}
