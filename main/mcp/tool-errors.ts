import { SampleProjectError } from "../generated-audio/samples/sample-texts";
import { SongAudioInputError } from "../generated-audio/songs/audio-inputs/input-errors";
import { SongProjectError } from "../generated-audio/songs/song-texts";
import { SoundFxProjectError } from "../generated-audio/sound-fx/sound-fx-texts";
import { SampleTagServiceError, SoundFxTagServiceError } from "../generated-audio/tags";
import { ToneProjectError } from "../generated-audio/tones/tone-texts";
import {
  CloudCredentialError,
  CloudJobNotCancellableError,
  InferenceCompatibilityError,
  InferenceServiceUnavailableError,
  InsufficientDiskSpaceError,
  LiveInferenceBusyError,
  ModelBusyError,
  ProjectWorkflowActiveError,
  VariationNotRetryableError,
} from "../inference/inference-errors";
import { LibraryRelocatingError } from "../library/relocation-guard";
import { LibraryStorageUnavailableError } from "../library/storage-root";
import { ModelStorageUnavailableError } from "../models/storage-root";
import { McpAccessError } from "../services/mcp-preferences";
import { InvalidToolInputError, type Problem } from "./tool-input";

/** Their messages name no path and no secret. Not every `ServiceError` can promise that. */
const SAFE_ERRORS = [
  McpAccessError,
  SampleProjectError,
  SoundFxProjectError,
  ToneProjectError,
  SongProjectError,
  SampleTagServiceError,
  SoundFxTagServiceError,
  SongAudioInputError,
  InferenceCompatibilityError,
  InsufficientDiskSpaceError,
  InferenceServiceUnavailableError,
  CloudCredentialError,
  CloudJobNotCancellableError,
  LibraryRelocatingError,
  LiveInferenceBusyError,
  ModelBusyError,
  ProjectWorkflowActiveError,
  VariationNotRetryableError,
];

/** What an AI client is told of a failure. */
export function toolRefusal(error: unknown): { code: string; fields?: Problem[]; message: string } {
  if (error instanceof InvalidToolInputError) {
    return { code: "invalid_parameters", fields: error.problems, message: error.message };
  }
  if (error instanceof LibraryStorageUnavailableError) return storageUnavailable("library");
  if (error instanceof ModelStorageUnavailableError) return storageUnavailable("model");
  for (const SafeError of SAFE_ERRORS) {
    if (!(error instanceof SafeError)) continue;
    const code = SafeError === InferenceServiceUnavailableError ? undefined : error.code;
    return { code: code ?? "generation_unavailable", message: error.message };
  }
  return {
    code: "operation_failed",
    message:
      "Tolmira could not complete this operation. Check the app's status and try again with the same requestId if a submission response was lost.",
  };
}

/** The error's own message names the drive. */
function storageUnavailable(store: "library" | "model") {
  const message = `The ${store} storage is unavailable. Reconnect it or update Storage in Tolmira Settings.`;
  return { code: "storage_unavailable", message };
}
