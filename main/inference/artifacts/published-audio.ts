import { lstatSync } from "node:fs";
import { errorMessage } from "../../../shared/errors";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isConfirmedAbsence, isDiskFull } from "../../frame/storage-errors";
import type { JobFailure } from "../execution/terminal-writes";
import type { JobResult } from "../jobs/inference-job";
import { isAudioByteCount } from "../jobs/public-job";
import {
  canDrawWaveform,
  ensureWaveformPeaks,
  type PeaksOptions,
  WaveformPeakGenerationAbortedError,
  waveformPeaksPathForAudio,
} from "../peaks/waveform-peaks";
import { withGeneratedArtifactLock } from "./generated-artifact-lock";
import { libraryPathFromStored } from "./generated-artifacts";
import { MalformedWaveError, readPcm16WaveLayout, type WaveMetadata } from "./wave-files";

// What the library asks of every WAV in it: 16-bit mono or stereo, with its peaks beside it.

/** A WAV, or a backend's report about it, is unusable. */
export class InvalidWaveOutputError extends Error {
  override name = "InvalidWaveOutputError";
}

/** The WAV is published, but its peaks could not be made. The job can be repaired in place. */
export class ArtifactFinalizationError extends Error {
  override name = "ArtifactFinalizationError";

  constructor(
    message: string,
    readonly result: JobResult | undefined,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }

  get jobFailure(): JobFailure {
    return { ...awaitingRepair(this.message, this), result: this.result };
  }
}

/** The code is what makes a job repairable, so a full disk can only be told in the message. */
export function awaitingRepair(message: string, cause?: unknown): JobFailure {
  const errorMessage = isDiskFull(cause) ? `${message}: no space left on device` : message;
  return { status: "interrupted", errorCode: "artifact_finalization_failed", errorMessage };
}

/** The `cause` of its failure tells malformed content from a file that could not be read. */
export function validateWaveFile(pathname: string): WaveMetadata {
  try {
    const file = lstatSync(pathname);
    if (!file.isFile() || !isAudioByteCount(file.size)) {
      throw new MalformedWaveError("Inference worker produced an empty WAV file");
    }
    const { sampleRateHz, channelCount, frameCount } = readPcm16WaveLayout(pathname);
    const metadata = { sampleRateHz, channelCount, frameCount };
    if (canDrawWaveform(metadata)) return metadata;
    throw new MalformedWaveError(
      "Waveform previews require mono or stereo WAV output with a signed 32-bit sample rate",
    );
  } catch (cause) {
    throw new InvalidWaveOutputError(errorMessage(cause), { cause });
  }
}

/** Null for a file that is missing or malformed. One that merely can't be read now may be whole. */
export function measureIfWhole(path: string): WaveMetadata | null {
  try {
    return validateWaveFile(path);
  } catch (error) {
    const isMissing = error instanceof Error && isConfirmedAbsence(error.cause);
    if (isMissing || wasReadAsMalformed(error)) return null;
    throw error;
  }
}

export function wasReadAsMalformed(error: unknown) {
  return error instanceof InvalidWaveOutputError && error.cause instanceof MalformedWaveError;
}

/** Answers the path of the valid peaks file. `result` only travels in a failure. */
export function ensureStableAudioArtifacts(
  outputPath: string,
  metadata: WaveMetadata,
  { result, shouldAbort }: PeaksOptions & { result?: JobResult } = {},
): Promise<string> {
  return withGeneratedArtifactLock(outputPath, async () => {
    try {
      const peaksPath = libraryPathFromStored(waveformPeaksPathForAudio(outputPath));
      await ensureWaveformPeaks(outputPath, peaksPath, metadata, { shouldAbort });
      return peaksPath;
    } catch (cause) {
      if (cause instanceof WaveformPeakGenerationAbortedError) throw cause;
      const id = reportDiagnosticError("Finalizing generated waveform peaks", cause);
      const message = `Waveform preview finalization failed (diagnostic ${id})`;
      throw new ArtifactFinalizationError(message, result, { cause });
    }
  });
}
