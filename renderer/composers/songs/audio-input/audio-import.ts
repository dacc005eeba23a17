import type { FileSelection } from "../../../../shared/bridge";
import { errorMessage } from "../../../../shared/errors";
import {
  audioInputTooShortMessage,
  IMPORT_TOKEN_HEADER,
  type SongAudioInputView,
} from "../../../../shared/kinds/song-audio-inputs";
import { apiErrorMessage, apiFetch, apiJsonRequest, readApiError } from "../../../api/api-client";
import { generatedAudioApiPath } from "../../../api/generated-audio-owner";
import type { ImportedAudioInput } from "../song-draft";
import { decodeSongAudioInputWav, SongAudioInputTooShortError } from "./decode-audio-input";
import type { SamplePick } from "./sample-picker-slot";

export type SongAudioImportPhase = "reading" | "decoding" | "uploading" | "copying";

export interface ImportRun {
  signal: AbortSignal;
  onPhase(phase: SongAudioImportPhase): void;
}

const inputsPath = (...segments: string[]) =>
  generatedAudioApiPath("song", "audio-inputs", ...segments);

/** The host can't decode, and the page can't read files. So the sound goes there and back. */
export async function importSongAudioInputFile(
  { selectionToken }: FileSelection,
  { signal, onPhase }: ImportRun,
) {
  const source = await apiFetch(inputsPath("source"), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ selectionToken }),
    signal,
  });
  if (!source.ok) throw await readApiError(source);
  const importToken = source.headers.get(IMPORT_TOKEN_HEADER);
  if (!importToken) throw new Error("The audio import ticket is missing");
  const bytes = await source.blob();

  onPhase("decoding");
  const wave = await decodeSongAudioInputWav(bytes);
  onPhase("uploading");
  const headers = { "Content-Type": "audio/wav", [IMPORT_TOKEN_HEADER]: importToken };
  return postAudioInput(inputsPath(), { headers, body: wave, signal });
}

export function requestSampleAudioInput(
  { sampleProjectId, variationId }: SamplePick,
  { signal }: ImportRun,
) {
  return postAudioInput(inputsPath("from-sample"), {
    body: JSON.stringify({ sampleProjectId, variationId }),
    signal,
  });
}

export function songAudioImportErrorMessage(error: unknown, name: string) {
  if (error instanceof SongAudioInputTooShortError) return audioInputTooShortMessage(name);
  const isDecodingError =
    error instanceof DOMException ||
    (error instanceof Error && (error.name === "EncodingError" || /decode/i.test(error.message)));
  return (
    apiErrorMessage(error) ??
    (isDecodingError
      ? `${name} could not be decoded. The file is an unsupported or corrupted audio format.`
      : `${name} could not be imported.`)
  );
}

/** Only what follows the marker is the host's own sentence. */
export function songAudioSelectionErrorMessage(error: unknown) {
  const [, ...refusals] = errorMessage(error).split("SongAudioInputError:");
  return refusals.at(-1)?.trim() || "That audio file could not be used.";
}

async function postAudioInput(path: string, init: RequestInit): Promise<ImportedAudioInput> {
  const { audioInput } = await apiJsonRequest<{ audioInput: SongAudioInputView }>(path, {
    ...init,
    method: "POST",
  });
  const { id: audioInputId, displayName, durationSeconds } = audioInput;
  return { audioInputId, displayName, durationSeconds };
}
