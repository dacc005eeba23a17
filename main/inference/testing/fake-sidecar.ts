/*
 * Plays the sidecar's part in tests, keeping jobs in a map instead of running a process. Each
 * submission takes the next function from a script, or succeeds if the script is empty, and what
 * that function returns is merged into the job later. Callers see progress by asking for the job
 * again, since they are handed copies. Submitting, reading and cancelling all throw unless the
 * state is "ready", so a test has to start it first.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import type { SidecarHealth } from "../../../shared/inference";
import { deferred } from "../../frame/waiting";
import type {
  SidecarClient,
  SidecarJob,
  SidecarJobSubmission,
  SidecarStatus,
} from "../sidecar/protocol";
import { SidecarHttpError } from "../sidecar/request-json";
import { waveBytes } from "./wave-bytes";

/** How the worker ends a job. What it leaves out is that of a completed one. */
export type Work = (
  submission: SidecarJobSubmission,
) => Partial<SidecarJob> | Promise<Partial<SidecarJob>>;

/** Writes a WAV, or answers "ok" to a text job. `report` overrides what it says of the file. */
export const succeed =
  (report: Record<string, unknown> = {}, wave = waveBytes()): Work =>
  ({ kind, payload }) => {
    if (kind === "qwen") return { result: { text: "ok", ...report } };
    const { outputPath, seed } = payload;
    writeFileSync(outputPath, wave);
    return { result: { outputPath, bytes: wave.length, seed, ...report } };
  };

export const reply = (text: string) => succeed({ text });

/**
 * An audio job leaves a broken file at its output path before it fails, while a text job writes
 * nothing.
 */
export const fail =
  (code: string, message = "It broke"): Work =>
  (submission) => {
    writeHalfAFile(submission);
    return { status: "failed", error: { code, message } };
  };

/** Succeeds, but leaves a folder where the peaks belong. */
export const obstructPeaks: Work = (submission) => {
  if (submission.kind === "stable-audio") {
    // A path ending in "x.partial" gives a folder "x.wav.peaks.dat", and a file can't be written
    // where a folder stands.
    mkdirSync(submission.payload.outputPath.replace(/partial$/, "wav.peaks.dat"));
  }
  return succeed()(submission);
};

/** A sidecar without a process. Jobs succeed at once, unless `next` or `holdNext` says otherwise. */
export class FakeSidecar implements SidecarClient {
  readonly submissions: SidecarJobSubmission[] = [];
  state: SidecarStatus["state"] = "stopped";
  /**
   * Set this to false to make the next start reject and the status carry an error.
   */
  canStart = true;
  readonly #script: Work[] = [];
  readonly #jobs = new Map<string, SidecarJob>();

  /** One entry for each of the coming jobs. */
  next(...work: Work[]) {
    this.#script.push(...work);
  }

  /** The coming job runs until it is cancelled or told to finish. */
  holdNext() {
    // `started` resolves with the submission once the half-written file is there, so a test can
    // wait for a job that is truly under way. `finish` then picks the ending. It takes one place
    // in the script, so it must be called before the job is submitted.
    const started = deferred<SidecarJobSubmission>();
    const finished = deferred<Work>();
    this.next(async (submission) => {
      writeHalfAFile(submission);
      started.resolve(submission);
      return (await finished.promise)(submission);
    });
    return { started: started.promise, finish: (work = succeed()) => finished.resolve(work) };
  }

  async startSidecar() {
    // The state changes before the check, so a refused start both throws and stays visible as
    // "failed".
    this.state = this.canStart ? "ready" : "failed";
    this.#assertReady();
  }

  retrySidecar() {
    return this.startSidecar();
  }

  async stopSidecar() {
    this.state = "stopped";
  }

  getSidecarStatus(): SidecarStatus {
    return {
      state: this.state,
      pid: null,
      protocolVersion: null,
      sidecarVersion: null,
      expectedProtocolVersion: 2,
      expectedSidecarVersion: "1.0.0",
      lastHealthAt: null,
      lastError: this.canStart ? null : "No such file: /private/sidecar",
    };
  }

  async getVerifiedSidecarHealth() {
    this.#assertReady();
    return IDLE_HEALTH;
  }

  async submitSidecarJob(submission: SidecarJobSubmission) {
    this.#assertReady();
    const { jobId } = submission;
    const job: SidecarJob = { jobId, status: "running", progress: 0.4, result: null, error: null };
    this.submissions.push(submission);
    this.#jobs.set(jobId, job);
    // The work is called right away, but its ending is applied in a later microtask. The copy
    // returned below therefore still says "running", even for work that finishes at once.
    void Promise.resolve((this.#script.shift() ?? succeed())(submission)).then((end) => {
      // A job cancelled in the meantime keeps that status, and the late ending is dropped.
      // Otherwise the ending is laid over the values of a completed job, so a failed one also
      // reports a progress of 1.
      if (job.status === "running") Object.assign(job, { status: "completed", progress: 1 }, end);
    });
    return { ...job };
  }

  async getSidecarJob(jobId: string) {
    return { ...this.#job(jobId) };
  }

  async cancelSidecarJob(jobId: string) {
    const job = this.#job(jobId);
    // A job that has already ended is returned unchanged, so cancelling twice or too late does no
    // harm to its result.
    if (job.status === "running") job.status = "cancelled";
    return { ...job };
  }

  #job(jobId: string) {
    // Jobs stay in the map through a stop, but can't be reached until the sidecar is started
    // again.
    this.#assertReady();
    const job = this.#jobs.get(jobId);
    if (!job) throw new SidecarHttpError(404, "job_not_found", "There is no such job.");
    return job;
  }

  #assertReady() {
    if (this.state !== "ready") throw new Error("Inference sidecar is not ready");
  }
}

function writeHalfAFile({ kind, payload }: SidecarJobSubmission) {
  if (kind === "stable-audio") writeFileSync(payload.outputPath, "RIFF");
}

/**
 * This answer is fixed: it names no active job even while one is held.
 */
const IDLE_HEALTH: SidecarHealth = {
  status: "ok",
  instanceId: "fake",
  pid: 2,
  uptimeSeconds: 0,
  activeJobId: null,
  workerPid: null,
  acceptingJob: true,
  models: {
    stableAudio: {
      persistent: true,
      loaded: false,
      t5Loaded: false,
      conditionerModelIds: [],
      ditEntries: [],
      decoderIds: [],
      encoderIds: [],
      latentEntries: 0,
    },
    qwen: { loaded: false, modelId: null },
  },
};
