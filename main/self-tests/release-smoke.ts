// The release's self-test: on an empty profile it installs four models, runs real jobs through the
// queue and the sidecar, and looks at fixed points which models the sidecar keeps loaded.
import { stat } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { ModelId } from "../../shared/models";
import { resolveAdvancedSong } from "../generated-audio/songs/song-recipe";
import {
  SONG_TITLE_SETTINGS,
  songTitlePrompt,
} from "../generated-audio/songs/text-jobs/song-titles";
import { getJobAudioPath, waitForInferenceJob } from "../inference/artifacts/job-audio";
import { cancelInferenceJob } from "../inference/cancellation";
import { getInferenceQueueStatus } from "../inference/generate-service";
import { getInferenceJob } from "../inference/jobs/job-store";
import {
  getVerifiedSidecarHealth,
  startSidecar,
  stopSidecar,
} from "../inference/sidecar/supervisor";
import { type QwenJobInput, startGenerateJob, startQwenJob } from "../inference/standalone-jobs";
import { modelService } from "../upkeep/model-service";
import { verifyPackagedRenderer } from "./packaged-renderer";
import type { SelfTest } from "./self-test";
import { titleCandidates } from "./title-candidates";

/**
 * The first pair serves the ordinary jobs and the cancellation, the COEXIST pair the check that
 * two larger models stay loaded together.
 */
const STABLE_AUDIO_MODEL_ID = "stable-audio-3-small-music";
const QWEN_MODEL_ID = "qwen3-1.7b";
const COEXIST_STABLE_AUDIO_MODEL_ID = "stable-audio-3-medium";
const COEXIST_QWEN_MODEL_ID = "qwen3-4b-instruct-2507";

const TITLE_EVALUATION_BRIEFS = [
  "hard trap beat",
  "warm 1970s funk with a tight rhythm section",
  "moody 1990s-style instrumental hip-hop",
  "spacious analog-tape dub with deep bass",
];

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

export function releaseSmokeTest(hfToken: string): SelfTest {
  return {
    name: "release smoke",
    needsSidecar: true,
    async verify(checkpoint) {
      // The page is proved before the long part begins, so a broken renderer fails the test before
      // any download. A throw at any later step rejects verify, and no partial report is returned.
      const renderer = await verifyPackagedRenderer();
      checkpoint();
      return { ...(await runReleaseSmoke(hfToken)), renderer };
    },
  };
}

/**
 * The order of the steps carries meaning: each residency check judges what the jobs before it left
 * loaded. Moving a job across a check changes what that check proves.
 */
async function runReleaseSmoke(hfToken: string) {
  // The awaits in this literal run one after another, so the downloads never overlap. The token is
  // passed for the two Stable Audio models alone.
  const downloads = {
    stableAudio: await download(STABLE_AUDIO_MODEL_ID, hfToken),
    qwen: await download(QWEN_MODEL_ID),
    coexistStableAudio: await download(COEXIST_STABLE_AUDIO_MODEL_ID, hfToken),
    coexistQwen: await download(COEXIST_QWEN_MODEL_ID),
  };

  const first = await completedSmokeJob("Release smoke test, one second of a clean sine pulse.");
  const warm = await completedSmokeJob(
    "Release warm-cache smoke test, one second of a clean sine pulse.",
  );
  // Both calls are awaited, so the next job is not submitted until the sidecar has been stopped
  // and started again.
  await stopSidecar();
  await startSidecar();
  const offline = await completedSmokeJob(
    "Offline release smoke test, one second of a muted drum hit.",
  );

  // Any non-empty text passes. The report keeps the status and the number of characters, not the
  // words.
  const reply = await completedQwenJob({
    modelId: QWEN_MODEL_ID,
    modelSize: "1.7B",
    prompt: "Reply with OK.",
    maxTokens: 4,
    temperature: 0,
  });
  const interleaved = await completedSmokeJob(
    "Release Qwen-interleaved Stable Audio warm-cache smoke test.",
  );
  // loaded holds one flag for Stable Audio and one for Qwen. A single false fails here, and a
  // single true fails after the cancellation, so [true, false] would be refused at both places.
  if ((await readResidency()).loaded.includes(false)) {
    throw new Error("Stable Audio and Qwen did not remain resident after interleaving");
  }

  const cancellation = await cancelledSmokeJob();
  if ((await readResidency()).loaded.includes(true)) {
    throw new Error("Cancellation left an inference cache resident");
  }

  // verifyCoexistence is awaited inside this literal, hence after the cancellation check has found
  // both kinds of model unloaded.
  return {
    stableAudioModelId: STABLE_AUDIO_MODEL_ID,
    qwenModelId: QWEN_MODEL_ID,
    downloads,
    first,
    warm,
    offline,
    qwen: { status: reply.status, characters: reply.text.length },
    interleaved,
    cancellation,
    coexistence: await verifyCoexistence(),
  };
}

/** The two large models must stay loaded side by side, in one worker. */
async function verifyCoexistence() {
  const first = await completedSmokeJob(
    "Qwen 4B coexistence gate, one second of sparse percussion.",
    COEXIST_STABLE_AUDIO_MODEL_ID,
  );
  // This worker's pid becomes the reference for the later checks. Null is refused because two null
  // pids would compare as equal and hide the absence of a worker.
  const { workerPid, holdsMedium } = await readResidency();
  if (workerPid === null || !holdsMedium) {
    throw new Error("Stable Audio 3 Medium was not resident before Qwen 4B evaluation");
  }
  // Health is read afresh on each call. Comparing the pid catches a worker that was replaced and
  // then loaded both models again, which the two flags alone would miss.
  async function bothAreResident() {
    const now = await readResidency();
    return now.workerPid === workerPid && now.holdsMedium && now.holdsLargeQwen;
  }

  const titleEvaluation = [];
  // The jobs run one at a time with a check after each, so the failure comes right after the title
  // job that pushed a model out.
  for (const brief of TITLE_EVALUATION_BRIEFS) {
    titleEvaluation.push(await completedTitleEvaluation(brief));
    if (!(await bothAreResident())) {
      throw new Error("Stable Audio 3 Medium and Qwen 4B did not remain resident together");
    }
  }

  const second = await completedSmokeJob(
    "Qwen 4B coexistence gate, second cached Stable Audio 3 Medium pass.",
    COEXIST_STABLE_AUDIO_MODEL_ID,
  );
  // Checked again after Stable Audio has had another turn, since that job could in turn displace
  // Qwen.
  if (!(await bothAreResident()) || getInferenceQueueStatus().dispatchPaused) {
    throw new Error("Qwen 4B coexistence gate restarted, unloaded, or paused inference");
  }
  return {
    stableAudioModelId: COEXIST_STABLE_AUDIO_MODEL_ID,
    qwenModelId: COEXIST_QWEN_MODEL_ID,
    workerPid,
    first,
    second,
    titleEvaluation,
  };
}

/**
 * Stable Audio reports a list of entries, so the medium model counts wherever it stands in it.
 * Qwen reports a single model id, which must be the large one.
 */
async function readResidency() {
  const { workerPid, models } = await getVerifiedSidecarHealth();
  const { stableAudio, qwen } = models;
  return {
    workerPid,
    loaded: [stableAudio.loaded, qwen.loaded],
    holdsMedium: stableAudio.ditEntries.some((it) => it.modelId === COEXIST_STABLE_AUDIO_MODEL_ID),
    holdsLargeQwen: qwen.modelId === COEXIST_QWEN_MODEL_ID,
  };
}

/** The token goes to this one download, and is never stored. */
async function download(modelId: ModelId, accessToken?: string) {
  await modelService.beginModelDownload(modelId, () => accessToken);
  // The hour applies to each download separately, so four slow ones may take close to four hours
  // together. Statuses not handled below just lead to another poll after half a second.
  const deadline = Date.now() + HOUR_MS;
  while (Date.now() < deadline) {
    const { status, bytesTotal, error } = modelService.readModelDownloadProgress(modelId);
    if (status === "installed") return { status, bytesTotal };
    if (status === "failed" || status === "cancelled") {
      throw new Error(error || `Model download ${status}`);
    }
    await delay(500);
  }
  throw new Error("Model download timed out");
}

async function completedSmokeJob(prompt: string, modelId: ModelId = STABLE_AUDIO_MODEL_ID) {
  // One second and one step keep the job small, and the fixed seed gives repeated runs the same
  // settings.
  const { id } = await startGenerateJob({ modelId, prompt, seconds: 1, steps: 1, seed: 7 });
  const { status, errorMessage } = await waitForInferenceJob(id, HOUR_MS);
  if (status !== "completed") throw new Error(errorMessage || `Smoke job ended as ${status}`);
  // stat throws if the audio file is absent, so a completed job without its file still fails. The
  // size is reported without a minimum.
  return { status, bytes: (await stat(await getJobAudioPath(id))).size };
}

async function completedQwenJob(input: QwenJobInput) {
  const { id } = await startQwenJob(input);
  const { status, result, errorMessage } = await waitForInferenceJob(id, 10 * MINUTE_MS);
  const text = result?.text;
  // A completed job with empty text is refused too, and without an error message it reads "ended
  // as completed".
  if (status !== "completed" || typeof text !== "string" || text === "") {
    throw new Error(errorMessage || `Qwen smoke job ended as ${status}`);
  }
  return { status, text };
}

async function completedTitleEvaluation(brief: string) {
  const recipe = resolveAdvancedSong({ mode: "advanced", prompt: brief, musicalKey: "C major" }, 7);
  const { system, maxTokens, temperature } = SONG_TITLE_SETTINGS;
  const { text } = await completedQwenJob({
    modelId: COEXIST_QWEN_MODEL_ID,
    modelSize: "4B",
    prompt: songTitlePrompt({ userDirection: brief, recipe }),
    system,
    maxTokens,
    temperature,
  });
  // The candidates are recorded for the report and not compared with an expected title.
  return { brief, titleCandidates: titleCandidates(text) };
}

async function cancelledSmokeJob() {
  // Thirty seconds of audio in 50 steps, against 1 and 1 in the other smoke jobs, leaves time for
  // the cancellation to arrive while the job runs.
  const { id } = await startGenerateJob({
    modelId: STABLE_AUDIO_MODEL_ID,
    prompt: "Release cancellation smoke test, sparse percussion.",
    seconds: 30,
    steps: 50,
    seed: 11,
  });
  // Without this wait the cancellation could hit a job still in the queue, and the test would not
  // cover stopping one at work.
  await waitUntilRunning(id);
  await cancelInferenceJob(id);
  // Half a minute is allowed for the job to end. One that finishes first comes back as completed
  // and fails the next check.
  const { status } = await waitForInferenceJob(id, MINUTE_MS / 2);
  if (status !== "cancelled") throw new Error(`Cancellation smoke job ended as ${status}`);
  return { status };
}

async function waitUntilRunning(jobId: string) {
  const deadline = Date.now() + MINUTE_MS;
  while (Date.now() < deadline) {
    const job = await getInferenceJob(jobId);
    if (!job) throw new Error("Cancellation smoke job disappeared");
    if (job.status === "running") return;
    // These states can no longer turn into running, so the wait ends at once with the cause
    // instead of using up its minute.
    if (["completed", "failed", "interrupted"].includes(job.status)) {
      throw new Error(`Cancellation smoke job ended before cancellation: ${job.status}`);
    }
    await delay(100);
  }
  throw new Error("Cancellation smoke job did not start");
}
