import type { GeneratedAudioProjectKind } from "./generated-audio";

interface ExportedVariation {
  projectKind: GeneratedAudioProjectKind;
  projectId: string;
  variationId: string;
}

export interface GeneratedAudioExportRequest extends ExportedVariation {
  range: "trimmed" | "untrimmed";
  format: "wav" | "aiff" | "flac" | "aac" | "m4a" | "m4r" | "mp4";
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
