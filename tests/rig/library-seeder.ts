/*
 * Plants finished or failed audio projects in the library of a stopped application, so that a test
 * can begin with content instead of generating it. withStoresOf points this process at the
 * application's home, opens the stores there and closes them after the work. Inside it,
 * seedLibrary passes the seeds one at a time to plant, which inserts a project with its job,
 * writes the audio with its peaks, and finalizes the job. waveOf and sine produce audio to plant.
 */
import { randomUUID } from "node:crypto";
import { copyFileSync, writeFileSync } from "node:fs";
import { app } from "#desktop";
import { closeDatabase, initDatabase } from "../../main/db/database";
import type { PromptedKind } from "../../main/generated-audio/kind";
import { updateVariationTrim } from "../../main/generated-audio/project-edits";
import { SAMPLE_KIND } from "../../main/generated-audio/samples/sample-projects";
import { SOUND_FX_KIND } from "../../main/generated-audio/sound-fx/sound-fx-projects";
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import { TONE_KIND } from "../../main/generated-audio/tones/tone-projects";
import { finalizeJob } from "../../main/generated-audio/variation-audio";
import { insertWorkflow } from "../../main/generated-audio/workflow-insert";
import { readWaveMetadata } from "../../main/inference/artifacts/wave-files";
import { ownerReference } from "../../main/inference/jobs/job-owners";
import { updateInferenceJob } from "../../main/inference/jobs/job-store";
import {
  ensureWaveformPeaks,
  waveformPeaksPathForAudio,
} from "../../main/inference/peaks/waveform-peaks";
import { newAudioJob } from "../../main/inference/testing/stored-jobs";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { closeSettings, initSettings } from "../../main/storage/settings";
import type { Application } from "./application";

export interface Seed {
  title: string;
  kind?: keyof typeof KINDS;
  /** What differs from the kind's usual request. */
  request?: Record<string, unknown>;
  /** A WAV file. Without one, the take has failed. */
  audio?: Buffer;
  /**
   * In seconds of the audio; plant turns them into frames.
   */
  trimSeconds?: [start: number, end: number];
}

/**
 * A key here also picks the default request in REQUESTS and names the kind of the job's owner, so
 * a new kind must be known in those places too.
 */
const KINDS = { sample: SAMPLE_KIND, "sound-fx": SOUND_FX_KIND, tone: TONE_KIND };

/**
 * Fills the library of an application that isn't running, through the host's own stores. Lists
 * show the seeds in the order given. Answers the path of each one's audio, by title.
 */
export function seedLibrary(application: Application, seeds: readonly Seed[]) {
  return withStoresOf(application, async () => {
    const audioPaths = new Map<string, string>();
    // Keyed by the Buffer object, not its bytes: seeds that share one Buffer share the peaks,
    // while equal audio in separate Buffers is computed again.
    const peaksOf = new Map<Buffer, string>();
    // Planted last to first, and awaited in turn, so that the first seed is the newest. If two
    // seeds share a title, the map keeps the path of the earlier one, which is planted later.
    for (const seed of seeds.toReversed()) audioPaths.set(seed.title, await plant(seed, peaksOf));
    return audioPaths;
  });
}

/** Opens the settings and the database of an application that isn't running, in this process. */
export async function withStoresOf<Result>(
  { home, userData }: Application,
  work: () => Promise<Result>,
) {
  // HOME and userData belong to the whole process, so two calls must not overlap. Both are set
  // before the stores open, and HOME is put back only after they have closed.
  const ownHome = process.env.HOME;
  process.env.HOME = home;
  app.setPath("userData", userData);
  await initSettings();
  await initDatabase();
  try {
    return await work();
  } finally {
    await closeDatabase();
    closeSettings();
    process.env.HOME = ownHome;
  }
}

/** A stereo WAV file of a signal that swings between -1 and 1. */
export function waveOf(seconds: number, signal: (time: number) => number, sampleRateHz = 44_100) {
  // Two samples per frame: half a second at 44,100 Hz is 22,050 frames, so 44,100 samples.
  const samples = new Int16Array(Math.round(seconds * sampleRateHz) * 2);
  for (let frame = 0; frame * 2 < samples.length; frame++) {
    // Both channels get the same value. A full swing of 1 becomes 24,000 of the possible 32,767; a
    // signal beyond about 1.36 would wrap around in the Int16Array.
    samples[frame * 2] = samples[frame * 2 + 1] = signal(frame / sampleRateHz) * 24_000;
  }
  return waveBytes(samples, { sampleRateHz });
}

export function sine(frequencyHz: number, time: number) {
  return Math.sin(2 * Math.PI * frequencyHz * time);
}

async function plant(seed: Seed, peaksOf: Map<Buffer, string>) {
  const { title, kind: kindId = "sample", audio, trimSeconds } = seed;
  const kind: PromptedKind = KINDS[kindId];
  const request = { ...REQUESTS[kindId], ...seed.request };
  const { prompt, modelId } = request;
  const variationId = randomUUID();
  const job = newAudioJob({ modelId, ...ownerReference(kindId, variationId) });
  const recipe = kind.resolveRecipe(request, 7);
  const outputPath = `${job.outputPath}`;
  const { projectId } = await insertWorkflow(kind, {
    projectTitle: title,
    initialUserPrompt: prompt,
    variationId,
    userPrompt: prompt,
    fallbackPrompt: prompt,
    compiledPrompt: prompt,
    recipe,
    generationJob: { ...job, request: { ...job.request, tempoBpm: recipe.tempoBpm ?? null } },
  });
  await updateInferenceJob(job.id, { status: audio ? "running" : "failed" });
  // A failed take still answers its path, though no audio was written there.
  if (!audio) return outputPath;

  // Comes first, because the metadata and the peaks are both read from this file.
  writeFileSync(outputPath, audio);
  const metadata = readWaveMetadata(outputPath);
  const peaksPath = waveformPeaksPathForAudio(outputPath);
  const samePeaks = peaksOf.get(audio);
  if (samePeaks) copyFileSync(samePeaks, peaksPath);
  else await ensureWaveformPeaks(outputPath, peaksPath, metadata);
  peaksOf.set(audio, peaksPath);
  await finalizeJob(kind, { jobId: job.id, outputPath, result: {}, metadata });

  if (trimSeconds) {
    // With [0.5, 1.5] at 44,100 Hz the trim runs from frame 22,050 to frame 66,150.
    const [startFrame, endFrame] = trimSeconds.map((seconds) => seconds * metadata.sampleRateHz);
    await updateVariationTrim(kind, projectId, variationId, { startFrame, endFrame });
  }
  return outputPath;
}
