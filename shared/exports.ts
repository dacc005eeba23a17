import type { GeneratedAudioProjectKind } from "./generated-audio";

interface ExportedVariation {
  projectKind: GeneratedAudioProjectKind;
  projectId: string;
  variationId: string;
}

/** In the order of the export menus. */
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

export interface GeneratedAudioExportRequest extends ExportedVariation {
  range: "trimmed" | "untrimmed";
  format: GeneratedAudioExportFormat;
}

export interface AudiogramExportRequest extends ExportedVariation {
  aspect: "square" | "vertical" | "landscape";
  /** The ends of the background gradient, as "#rrggbb". */
  palette: { start: string; end: string };
  title: string;
  subtitle: string;
}

export const AUDIOGRAM_EXPORT_PHASES = ["preparation", "render", "finalization"] as const;

export interface AudiogramExportProgress {
  phase: (typeof AUDIOGRAM_EXPORT_PHASES)[number];
  completedFrames: number;
  totalFrames: number;
}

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
