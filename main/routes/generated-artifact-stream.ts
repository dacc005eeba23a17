import { closeSync, createReadStream } from "node:fs";
import type { Response } from "express";
import { sendError } from "../frame/http-errors";
import type { GeneratedArtifactFile } from "../inference/artifacts/job-audio";

interface StreamOptions {
  contentType: string;
  /** Without it the answer keeps the API's own `no-store`. */
  cacheControl?: string;
  /** For a file that fails before its first byte has gone out. */
  notFoundMessage: string;
}

const NOT_CACHED = "private, no-store";

/** Peaks asked for under the id of the job that made their audio can never change. */
export function generatedArtifactCacheControl(
  asset: "audio" | "peaks",
  revision: unknown,
  jobId: string,
) {
  return asset === "peaks" && revision === jobId
    ? "private, max-age=31536000, immutable"
    : NOT_CACHED;
}

/** Sends an open file, and settles once the answer is over and the descriptor closed. */
export async function streamGeneratedArtifact(
  response: Response,
  file: GeneratedArtifactFile,
  { contentType, cacheControl, notFoundMessage }: StreamOptions,
) {
  if (response.destroyed || response.writableEnded) return closeSync(file.fd);

  const bytes = createReadStream(file.path, { fd: file.fd, start: 0 });
  const closed = [bytes, response].map(
    (stream) => new Promise((resolve) => stream.once("close", () => resolve(undefined))),
  );
  response.once("close", () => bytes.destroy());
  bytes.once("error", () => {
    if (!response.headersSent) {
      response.removeHeader("Content-Length");
      response.setHeader("Cache-Control", NOT_CACHED);
    }
    sendError(response, 404, { error: notFoundMessage });
  });

  response.setHeader("Content-Type", contentType);
  response.setHeader("Content-Length", file.byteLength);
  if (cacheControl) response.setHeader("Cache-Control", cacheControl);
  bytes.pipe(response);
  await Promise.all(closed);
}
