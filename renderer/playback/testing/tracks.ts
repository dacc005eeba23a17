import type { PreviewTrack } from "../engine/preview-track";

/** Ten seconds at 1000 Hz, trimmed to the seconds from 2 to 6. */
export function previewTrack(title: string, change: Partial<PreviewTrack> = {}): PreviewTrack {
  return {
    title,
    projectKind: "sample",
    projectId: `project-${title}`,
    variationId: `variation-${title}`,
    generationJobId: `job-${title}`,
    sourceSampleRateHz: 1000,
    sourceChannelCount: 1,
    sourceFrameCount: 10_000,
    trim: { startFrame: 2000, endFrame: 6000 },
    ...change,
  };
}
