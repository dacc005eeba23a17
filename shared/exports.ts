/*
 * Describes what can be exported, in which formats and ranges, and what comes back. The constant
 * lists are the source of their union types, so a new entry widens the type and, for formats, the
 * runtime check as well. Both audio requests extend the same reference to a variation, and the
 * results are told apart by `status`.
 */
import type { AudiogramAspect, AudiogramPalette } from "./audiogram-design";
import type { GeneratedAudioProjectKind } from "./generated-audio";

export interface ExportedVariation {
  projectKind: GeneratedAudioProjectKind;
  projectId: string;
  variationId: string;
}

/** In the order of the export menus. An id is also the ending of its files. */
export const GENERATED_AUDIO_EXPORT_FORMATS = [
  { id: "wav", label: "WAV" },
  { id: "aiff", label: "AIFF" },
  { id: "flac", label: "FLAC" },
  { id: "aac", label: "AAC" },
  { id: "m4a", label: "M4A" },
  { id: "m4r", label: "M4R" },
  { id: "mp4", label: "MP4 audio" },
] as const;
export type GeneratedAudioExportFormat = (typeof GENERATED_AUDIO_EXPORT_FORMATS)[number]["id"];

/** WAV is written by the host itself; these go through the conversion helper. */
export type ConvertedAudioFormat = Exclude<GeneratedAudioExportFormat, "wav">;

/**
 * Compares with the ids exactly, so "wav" passes while "WAV" and ".wav" don't.
 */
export function isGeneratedAudioExportFormat(value: unknown): value is GeneratedAudioExportFormat {
  return GENERATED_AUDIO_EXPORT_FORMATS.some(({ id }) => id === value);
}

/** How a format is called in messages and in the save dialog's filter. */
export function generatedAudioExportFormatDetails(format: GeneratedAudioExportFormat) {
  // Built from the id and not from the menu label: "mp4" gives "MP4" and the filter name "MP4
  // audio", where the menu's label would have doubled the word "audio".
  const label = format.toUpperCase();
  return { label, filterName: `${label} audio` };
}

export const GENERATED_AUDIO_EXPORT_RANGES = ["trimmed", "untrimmed"] as const;
export type GeneratedAudioExportRange = (typeof GENERATED_AUDIO_EXPORT_RANGES)[number];

export interface GeneratedAudioExportRequest extends ExportedVariation {
  range: GeneratedAudioExportRange;
  format: GeneratedAudioExportFormat;
}

export interface AudiogramExportRequest extends ExportedVariation {
  aspect: AudiogramAspect;
  palette: AudiogramPalette;
  title: string;
  subtitle: string;
}

export const AUDIOGRAM_EXPORT_PHASES = ["preparation", "render", "finalization"] as const;

export interface AudiogramExportProgress {
  phase: (typeof AUDIOGRAM_EXPORT_PHASES)[number];
  completedFrames: number;
  totalFrames: number;
}

/**
 * Cancelling is an ordinary result and not an error. `fileName` exists only after `status` has
 * been compared with "exported".
 */
export type FileExportResult = { status: "exported"; fileName: string } | { status: "cancelled" };

export type FolderExportResult =
  | {
      status: "exported";
      directoryName: string;
      itemCount: number;
      fileCount: number;
      skippedItemCount: number;
    }
  | { status: "cancelled" };
