import { closeSync, constants, existsSync, openSync, writeFileSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { composeReply } from "./replies/reply";
import { type JobRule, ruleFor } from "./script";
import { renderPrompt } from "./synthesis/render";
import { readSourceAudio } from "./synthesis/source-audio";
import type { AudioPayload, Submission, WorkerReport } from "./wire";

const CREATE_WITHOUT_FOLLOWING =
  constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | constants.O_NOFOLLOW;

/** Further steps take their time, as with a real model, but don't change the sound. */
const USUAL_STEPS = 8;
const FURTHER_STEP_MS = 100;

export function work(sidecarPid: number) {
  const report = (news: WorkerReport) => {
    // Rendering never yields, so this is where a worker learns that it was left behind.
    if (process.ppid !== sidecarPid) process.exit(1);
    process.send?.(news);
  };
  process.on("disconnect", () => process.exit(1));
  process.on("message", (submission: Submission) =>
    run(submission, (progress) => report({ progress })).then(report, ({ message }: Error) =>
      report({ status: "failed", error: { code: "generation_failed", message } }),
    ),
  );
}

async function run(
  submission: Submission,
  onProgress: (progress: number) => void,
): Promise<WorkerReport> {
  const { kind, payload } = submission;
  if (!existsSync(kind === "qwen" ? payload.modelPath : payload.weightsPath)) {
    return {
      status: "failed",
      error: { code: "model_unavailable", message: "The model's files are gone." },
    };
  }
  onProgress(0.3);
  while (ruleFor(submission).stall) await delay(25);

  const rule = ruleFor(submission);
  if (rule.die) {
    process.kill(rule.die === "sidecar" ? process.ppid : process.pid, "SIGKILL");
    await new Promise(() => {});
  }
  if (rule.fail) return { status: "failed", error: rule.fail };
  if (kind !== "qwen") await delay(Math.max(0, payload.steps - USUAL_STEPS) * FURTHER_STEP_MS);
  const result =
    kind === "qwen"
      ? { text: rule.reply === undefined ? composeReply(payload, submission.jobId) : rule.reply }
      : writeAudio(payload, rule, (share) => onProgress(0.3 + 0.7 * share));
  return { status: "completed", progress: 1, result };
}

function writeAudio(
  payload: AudioPayload,
  { wrong }: JobRule,
  onProgress: (share: number) => void,
) {
  const { outputPath, seed, a2aAudioPath, sigmaMax } = payload;
  const source = a2aAudioPath ? readSourceAudio(a2aAudioPath, sigmaMax) : undefined;
  const wave = renderPrompt({ ...payload, source }, onProgress);
  if (wrong === "format") wave.write("JUNK");
  const file = openSync(outputPath, CREATE_WITHOUT_FOLLOWING, 0o600);
  try {
    writeFileSync(file, wave);
  } finally {
    closeSync(file);
  }
  return {
    outputPath,
    bytes: wave.length + (wrong === "size" ? 1 : 0),
    seed: seed + (wrong === "seed" ? 1 : 0),
  };
}
