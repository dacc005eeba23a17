import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { apiFetch, isAbortError, NoAnswerError } from "./api-client";
import { generatedAudioApiPath } from "./generated-audio-owner";

type VariationAsset = "audio" | "peaks";

/** `revision` is the id of the job that made the audio. With it, the browser may keep the peaks. */
export function variationAssetPath(
  kind: GeneratedAudioProjectKind,
  projectId: string,
  variationId: string,
  asset: VariationAsset,
  revision: string,
) {
  const path = generatedAudioApiPath(kind, projectId, "variations", variationId, asset);
  return `${path}?revision=${encodeURIComponent(revision)}`;
}

export const fetchVariationAudio = assetFetcher("audio", (response) => response.blob());
/** For decoding: a blob would travel to the browser's own process and back first. */
export const fetchVariationAudioBytes = assetFetcher("audio", (response) => response.arrayBuffer());
export const fetchVariationPeaks = assetFetcher("peaks", (response) => response.arrayBuffer());

/** Whether a fetch failed because the host was away, and not for something about the file. */
export function isHostAwayError(error: unknown) {
  return error instanceof NoAnswerError || error instanceof InterruptedAssetError;
}

class InterruptedAssetError extends Error {}

function assetFetcher<Body>(asset: VariationAsset, read: (response: Response) => Promise<Body>) {
  return async (
    kind: GeneratedAudioProjectKind,
    projectId: string,
    variationId: string,
    revision: string,
    signal?: AbortSignal,
  ) => {
    const path = variationAssetPath(kind, projectId, variationId, asset, revision);
    const response = await apiFetch(path, { signal });
    const { ok, status, headers } = response;
    if (status === 404) throw new Error("This audio is missing or damaged.");
    if (!ok) {
      const Failure = status === 503 ? InterruptedAssetError : Error;
      throw new Failure(`Failed to fetch variation ${asset} (${status})`);
    }
    try {
      return await read(response);
    } catch (cause) {
      if (isAbortError(cause)) throw cause;
      const length = headers.get("Content-Length") ?? "unknown";
      throw new InterruptedAssetError(
        `Variation ${asset} transfer failed after ${status} (expected ${length} bytes)`,
        { cause },
      );
    }
  };
}
