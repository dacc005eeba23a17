import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { apiErrorCode, apiFetch, isAbortError, NoAnswerError, readApiError } from "./api-client";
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

/** Whether a fetch failed because the host or the library was away, and not for something about the file. */
export function isHostAwayError(error: unknown) {
  return error instanceof NoAnswerError || error instanceof InterruptedAssetError;
}

class InterruptedAssetError extends Error {}

/** By the refusal's code. The host's own sentences are too long for a card. */
const LIBRARY_AWAY_TEXTS = new Map<string | null, string>([
  ["storage_unavailable", "The library’s drive isn’t connected."],
  ["library_relocating", "The library is being moved."],
]);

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
      const failed = `Failed to fetch variation ${asset} (${status})`;
      if (status !== 503) throw new Error(failed);
      const code = apiErrorCode(await readApiError(response));
      throw new InterruptedAssetError(LIBRARY_AWAY_TEXTS.get(code) ?? failed);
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
