/*
 * Turns one saved variation into an MP4 at a path the user picks. The request is parsed and the
 * variation looked up, then the destination is asked for, and only then is the audio looked up
 * again and rendered under the source's artifact lock. Rendering happens in a staging folder: a
 * trimmed WAV and a JSON manifest go in, a helper process writes the video, and a second helper
 * run inspects it before it may reach its destination. One abort controller per export links
 * cancelling and shutdown to the dialog, the lock wait and both helper runs.
 */
import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { audiogramFrameCount } from "../../../shared/audiogram/manifest";
import { audiogramBadgeLabel } from "../../../shared/audiogram-design";
import type {
  AudiogramExportProgress,
  AudiogramExportRequest,
  FileExportResult,
} from "../../../shared/exports";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { withGeneratedArtifactLock } from "../../inference/artifacts/generated-artifact-lock";
import { getJobWaveformPeaksPath } from "../../inference/artifacts/job-audio";
import {
  CANCELLED,
  type ChooseDestination,
  destinationWithExtension,
  dismissedOnAbort,
  exportedTo,
} from "../destination";
import { suggestedAudiogramFileName } from "../export-names";
import {
  assertVariationAudio,
  EXPORT_LIBRARY,
  type ExportLibrary,
  readProject,
  trimmedFrameCount,
} from "../export-source";
import { exportThroughFolder } from "../staging";
import { writeWaveCopy } from "../wave-export";
import { AUDIOGRAM_WORDING as wording } from "../wording";
import {
  type AudiogramAudio,
  assertAudiogramResources,
  assertSafeRegularFile,
  createAudiogramManifest,
} from "./audiogram-manifest";
import { parseAudiogramExportRequest } from "./audiogram-request";
import { runInspectHelper, runRenderHelper, validateInspection } from "./helper-runs";

export interface AudiogramDestinationRequest {
  projectKind: GeneratedAudioProjectKind;
  suggestedFileName: string;
}

type ReportProgress = (progress: AudiogramExportProgress) => void;

interface AudiogramLibrary extends ExportLibrary {
  getJobWaveformPeaksPath: typeof getJobWaveformPeaksPath;
}

interface AudiogramExportState {
  /**
   * Aborting this is the one way to stop a run; nothing else is torn down from outside.
   */
  cancellation: AbortController;
  /**
   * Already has the catch and the clean-up attached, so whoever awaits it sees an aborted failure
   * as a cancelled result.
   */
  completion: Promise<FileExportResult>;
}

interface RenderJob {
  request: AudiogramExportRequest;
  audio: AudiogramAudio;
  sourcePath: string;
  peaksPath: string;
  /**
   * Counts video frames, not audio frames.
   */
  totalFrames: number;
  onProgress: ReportProgress;
  signal: AbortSignal;
}

/** Makes a video of a take's trim range, one at a time. */
export class AudiogramExporter {
  readonly #library: AudiogramLibrary;
  /**
   * Goes from true to false once and is never set back, so an exporter that has begun shutdown
   * stays closed.
   */
  #accepting = true;
  #active: AudiogramExportState | undefined;

  constructor(library: Partial<AudiogramLibrary> = {}) {
    // Later spreads win, so a caller may replace single functions and keep the defaults for the
    // rest.
    this.#library = { ...EXPORT_LIBRARY, getJobWaveformPeaksPath, ...library };
  }

  async export(
    value: unknown,
    chooseDestination: ChooseDestination<AudiogramDestinationRequest>,
    onProgress: ReportProgress,
  ) {
    if (!this.#accepting) throw new Error("Audiogram exports are shutting down");
    // A second request is refused, not queued. No await lies between this check and the assignment
    // of the active state, so two calls cannot both pass.
    if (this.#active) throw new Error("An audiogram export is already active");
    const cancellation = new AbortController();
    const { signal } = cancellation;
    const choose = dismissedOnAbort(chooseDestination, signal);
    // An invalid request also ends up in this chain, because an async method turns its throw into
    // a rejection.
    const completion = this.#perform(value, choose, onProgress, signal)
      .catch((error) => {
        // Cancelling works by making the step under way fail.
        if (signal.aborted) return CANCELLED;
        throw error;
      })
      .finally(() => {
        // Runs before the returned promise settles, so a caller that has awaited one export can
        // start the next at once.
        this.#active = undefined;
      });
    // Even if the work fails straight away, the clean-up above runs in a later microtask, so it
    // cannot clear the field before this line sets it.
    this.#active = { cancellation, completion };
    return completion;
  }

  /** Answers once the export has ended and its staging is gone. False when there was none. */
  async cancel() {
    // Held in a local because the field is already undefined once the await below returns.
    const active = this.#active;
    active?.cancellation.abort();
    await active?.completion;
    // True means that an export was active, not that it was stopped: an abort that comes after the
    // last step still lets the export finish as exported.
    return active !== undefined;
  }

  beginShutdown() {
    this.#accepting = false;
    this.#active?.cancellation.abort();
  }

  async shutdown() {
    // Closing the door first means that no new export can start while the current one is awaited.
    this.beginShutdown();
    await this.#active?.completion;
  }

  async #perform(
    value: unknown,
    choose: ChooseDestination<AudiogramDestinationRequest>,
    onProgress: ReportProgress,
    signal: AbortSignal,
  ): Promise<FileExportResult> {
    const request = parseAudiogramExportRequest(value);
    // The result is dropped on purpose: a missing project or variation should fail before the user
    // is asked for a path.
    await this.#resolveVariation(request);
    const suggestedFileName = suggestedAudiogramFileName(request.title);
    const chosenPath = await choose({ projectKind: request.projectKind, suggestedFileName });
    if (chosenPath === null) return CANCELLED;

    // The dialog may have been open for long.
    const audio = await this.#resolveVariation(request);
    const sourcePath = await this.#library.getJobAudioPath(audio.generationJobId);
    const peaksPath = await this.#library.getJobWaveformPeaksPath(audio.generationJobId);
    // The manifest derives its total from the same two inputs. They must agree, since progress
    // lines with another total are ignored.
    const totalFrames = audiogramFrameCount(trimmedFrameCount(audio), audio.sourceSampleRateHz);
    // A chosen "clip.MP4" is kept and may replace a file, while "clip" becomes "clip.mp4" and may
    // not, as the dialog never asked about that name.
    const destination = { ...destinationWithExtension(chosenPath, "mp4"), sourcePath, wording };
    const job = { request, audio, sourcePath, peaksPath, totalFrames, onProgress, signal };

    // The reads above take no signal, so an abort during them is first noticed here.
    signal.throwIfAborted();
    await withGeneratedArtifactLock(sourcePath, async () => {
      // Checked again because the abort may have come while waiting for the lock.
      signal.throwIfAborted();
      onProgress({ phase: "preparation", completedFrames: 0, totalFrames });
      // Peaks and bundled resources are checked before the staging folder is asked for, so a
      // missing one fails early.
      await assertSafeRegularFile(peaksPath, "Audiogram waveform peaks");
      await assertAudiogramResources();
      const render = (folder: string) => renderInto(folder, job);
      await exportThroughFolder(destination, ".tolmira-audiogram-", render, signal);
    });
    return exportedTo(destination);
  }

  async #resolveVariation({ projectKind, projectId, variationId }: AudiogramExportRequest) {
    const project = await readProject(this.#library, projectKind, projectId);
    if (!project) throw new Error(wording.noProject);
    const variation = project.variations.find(({ id }) => id === variationId);
    if (!variation) throw new Error(wording.noVariation);
    // Not every variation type has this field; without it the label depends on the project kind
    // alone.
    const generationType = "generationType" in variation ? variation.generationType : undefined;
    const badgeLabel = audiogramBadgeLabel(projectKind, generationType);
    if (!badgeLabel) throw new Error("Audiogram variation type is invalid");
    // The label is added to the checked audio data, which gives the shape the manifest needs.
    return { ...assertVariationAudio(project, variationId, wording), badgeLabel };
  }
}

/** Answers the path of a video that has passed its inspection. No helper runs any more by then. */
async function renderInto(
  folder: string,
  { request, audio, sourcePath, peaksPath, totalFrames, onProgress, signal }: RenderJob,
) {
  const sourceWavePath = join(folder, "saved-trim.wav");
  const manifestPath = join(folder, "manifest.json");
  const outputPath = join(folder, `${randomUUID()}.partial`);
  // Only the trim range is copied, which is why the manifest can describe its source as starting
  // at frame 0.
  await writeWaveCopy(sourcePath, sourceWavePath, audio, "trimmed", wording);
  const paths = { sourceWavePath, peaksPath, outputPath };
  const manifest = await createAudiogramManifest(request, audio, paths);
  const json = `${JSON.stringify(manifest)}\n`;
  // The "wx" flag fails if the file exists, the mode limits it to its owner, and the flush puts
  // the data on disk before the helper is told to read it.
  await writeFile(manifestPath, json, { flag: "wx", mode: 0o600, flush: true });

  await runRenderHelper(manifestPath, totalFrames, onProgress, signal);
  onProgress({ phase: "finalization", completedFrames: totalFrames, totalFrames });
  // Must come before the inspection, so that the helper is not pointed at a link or a folder.
  await assertSafeRegularFile(outputPath, "Rendered audiogram");
  validateInspection(await runInspectHelper(outputPath, signal), manifest);
  return outputPath;
}
