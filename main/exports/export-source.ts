/*
 * Turns a library project and a variation id into a checked description of one take's audio, and
 * opens the WAV behind it. A caller gets the project from `readProject`, passes it to
 * `assertVariationAudio` for the title, job id, format numbers and trim, and later hands that
 * record and the job's path to `openExportSource`. The numbers are checked at both steps, and the
 * second also compares them with the file's own header.
 */
import { open } from "node:fs/promises";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { isIntegerBetween } from "../../shared/guards";
import type {
  GeneratedAudioProjectView,
  VariationAudio,
  VariationTrim,
} from "../../shared/kinds/generated-audio-views";
import { generatedAudioOwner } from "../generated-audio/generated-audio-owner";
import { getSampleProject } from "../generated-audio/samples/sample-projects";
import { getSongProject } from "../generated-audio/songs/song-projects";
import { getSoundFxProject } from "../generated-audio/sound-fx/sound-fx-projects";
import { getToneProject } from "../generated-audio/tones/tone-projects";
import { getJobAudioPath } from "../inference/artifacts/job-audio";
import {
  readPcm16WaveLayoutFromFileDescriptor,
  type WaveMetadata,
} from "../inference/artifacts/wave-files";
import { READ_WITHOUT_FOLLOWING } from "../storage/file-streams";
import { AUDIO_WORDING } from "./wording";

/** The audio of one completed variation, as every export reads it. */
export interface GeneratedAudioExportSource {
  title: string;
  generationJobId: string;
  sourceSampleRateHz: number;
  sourceChannelCount: number;
  sourceFrameCount: number;
  trim: VariationTrim;
}

export type ExportedProject = Pick<
  GeneratedAudioProjectView,
  "title" | "officialVariationId" | "previewVariation" | "variations"
>;

type ProjectGetter = (projectId: string) => Promise<ExportedProject | null>;

/** What an exporter reads of the library. */
export type ExportLibrary = Record<
  ReturnType<typeof generatedAudioOwner>["projectGetter"],
  ProjectGetter
> & { getJobAudioPath: typeof getJobAudioPath };

export const EXPORT_LIBRARY: ExportLibrary = {
  getSampleProject,
  getSoundFxProject,
  getToneProject,
  getSongProject,
  getJobAudioPath,
};

/**
 * The kind picks the name of a getter, and the getter is looked up in the `library` passed in, so
 * replacing one function there changes where that kind is read from.
 */
export function readProject(library: ExportLibrary, kind: GeneratedAudioProjectKind, id: string) {
  return library[generatedAudioOwner(kind).projectGetter](id);
}

/** A project's preview stays exportable from its last finished job while a newer one is under way. */
export function assertVariationAudio(
  { title, variations, previewVariation: preview }: ExportedProject,
  variationId: string,
  wording = AUDIO_WORDING,
): GeneratedAudioExportSource {
  const variation = variations.find(({ id }) => id === variationId);
  if (!variation) throw new Error(wording.noVariation);
  // The preview's finished job wins over the variation's own: if the preview for this id names job
  // A while the variation runs job B, A is exported. Without such a preview, only a completed
  // variation supplies a job id.
  const generationJobId =
    (preview?.id === variationId && preview.completedGenerationJobId) ||
    (variation.status === "completed" && variation.generationJobId);
  if (!generationJobId) throw new Error(wording.noCompletedAudio);
  return { title, generationJobId, ...assertExportSource(variation, wording) };
}

function assertExportSource(
  { sourceSampleRateHz, sourceChannelCount, sourceFrameCount, trim }: VariationAudio,
  wording = AUDIO_WORDING,
) {
  if (!isIntegerBetween(sourceSampleRateHz, 1)) throw new Error(wording.badSampleRate);
  if (!isIntegerBetween(sourceChannelCount, 1)) throw new Error(wording.badChannelCount);
  if (!isIntegerBetween(sourceFrameCount, 1)) throw new Error(wording.badFrameCount);
  // The range is half-open and holds at least one frame: 100 to 2305 of 4410 passes, 100 to 100
  // fails. `trim?.` makes a missing trim fail here with this message instead of a TypeError.
  if (
    !isIntegerBetween(trim?.startFrame, 0) ||
    !isIntegerBetween(trim.endFrame, trim.startFrame + 1, sourceFrameCount)
  ) {
    throw new Error(wording.badTrim);
  }
  return { sourceSampleRateHz, sourceChannelCount, sourceFrameCount, trim };
}

export function trimmedFrameCount({ trim }: GeneratedAudioExportSource) {
  return trim.endFrame - trim.startFrame;
}

/** Opens a generated WAV that is what the database says. The caller closes `file`. */
export async function openExportSource(
  sourcePath: string,
  audio: GeneratedAudioExportSource,
  wording = AUDIO_WORDING,
) {
  assertExportSource(audio, wording);
  // Every later check uses this one handle, so the file that was checked is also the file that
  // gets read, even if the path changes meanwhile.
  const file = await open(sourcePath, READ_WITHOUT_FOLLOWING);
  try {
    const stats = await file.stat();
    if (!stats.isFile()) throw new Error(wording.irregularSource);
    const layout = readPcm16WaveLayoutFromFileDescriptor(file.fd);
    if (!holdsFramesOf(audio, layout, audio.sourceFrameCount)) {
      throw new Error(wording.mismatchedSource);
    }
    return { file, layout, byteLength: stats.size };
  } catch (error) {
    // The caller receives the handle only on success, so a failed check has to close it here.
    await file.close();
    throw error;
  }
}

export function holdsFramesOf(
  audio: GeneratedAudioExportSource,
  wave: WaveMetadata,
  frameCount: number,
) {
  return (
    wave.sampleRateHz === audio.sourceSampleRateHz &&
    wave.channelCount === audio.sourceChannelCount &&
    wave.frameCount === frameCount
  );
}
