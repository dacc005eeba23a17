import type { PublicStableAudioJob } from "../../../../shared/inference";

const TIME = "2026-01-01T12:00:00.000Z";

/** A finished standalone generation, unless told otherwise. */
export function recentJob(change: Partial<PublicStableAudioJob> = {}): PublicStableAudioJob {
  const prompt = "Warm tape piano over a slow, dusty drum break";
  return {
    id: crypto.randomUUID(),
    retryOf: null,
    projectKind: null,
    projectId: null,
    projectTitle: null,
    variationId: null,
    kind: "stable-audio",
    modelId: "stable-audio-3-medium",
    executionBackend: "local",
    canCancel: false,
    status: "completed",
    progress: 1,
    attempt: 0,
    request: {
      prompt,
      originalPrompt: prompt,
      title: null,
      seconds: 8,
      tempoBpm: 90,
      musicalKey: "A minor",
      steps: 8,
      seed: 1,
      cfg: 1,
      negativePrompt: null,
      audioInputId: null,
      audioInputStrength: null,
      sigmaMax: 1,
    },
    tags: [],
    result: { audioAvailable: true, bytes: 1_411_244, seed: 1 },
    error: null,
    createdAt: TIME,
    startedAt: TIME,
    finishedAt: TIME,
    updatedAt: TIME,
    ...change,
  };
}
