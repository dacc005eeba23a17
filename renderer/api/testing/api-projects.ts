import type {
  SamplePreviewVariation,
  SampleProjectSummary,
} from "../../../shared/kinds/generated-audio-views";

/** A finished loop as the list answers it. Its ids follow from its title. */
export function sampleSummary(
  title: string,
  change: Partial<SampleProjectSummary> = {},
  previewChange: Partial<SamplePreviewVariation> = {},
): SampleProjectSummary {
  const variationId = `variation-${title}`;
  return {
    id: title,
    title,
    initialUserPrompt: `a prompt for ${title}`,
    officialVariationId: variationId,
    latestVariationId: variationId,
    previewVariation: {
      id: variationId,
      completedGenerationJobId: `job-${title}`,
      sourceSampleRateHz: 1000,
      sourceChannelCount: 1,
      sourceFrameCount: 10_000,
      trim: { startFrame: 2000, endFrame: 6000 },
      generationType: "music",
      playbackIntent: "loop",
      ...previewChange,
    },
    status: "completed",
    variationCount: 1,
    tempoBpm: 120,
    tags: [],
    createdAt: "2026-01-01T00:00:00.000Z",
    updatedAt: "2026-01-01T00:00:00.000Z",
    ...change,
  };
}
