import { type ChildProcess, fork } from "node:child_process";
import { renameSync, rmSync, writeFileSync } from "node:fs";
import { resolve, sep } from "node:path";
import { type Bootstrap, type Job, Refusal, type Submission, type WorkerReport } from "./wire";

const REMEMBERED_JOBS = 100;
const LATENTS_PER_SECOND = 21.5;

/** A worker process and the models that it has loaded, which go when it goes. */
interface Worker {
  process: ChildProcess;
  exited: Promise<void>;
  latentLengthByAudioModel: Map<string, number>;
  textModelId: string | null;
}

/** Runs one job at a time in a worker process. To cancel a job is to kill that process. */
export class JobRunner {
  readonly #jobs = new Map<string, Job>();
  #active: { job: Job; submission: Submission } | undefined;
  #worker: Worker | undefined;

  constructor(private readonly bootstrap: Bootstrap) {}

  submit(submission: Submission): Job {
    const { jobId } = submission;
    if (this.#active) throw new Refusal(409, "busy", "Another job is running.");
    this.#assertPathsInsideRoots(submission);

    const job: Job = { jobId, status: "running", progress: 0, result: null, error: null };
    this.#jobs.set(jobId, job);
    for (const old of [...this.#jobs.keys()].slice(0, -REMEMBERED_JOBS)) this.#jobs.delete(old);
    this.#active = { job, submission };
    this.#worker ??= this.#startWorker();
    // A worker that has just died can't be told, and its exit fails the job.
    this.#worker.process.send(submission, () => {});
    return job;
  }

  job(jobId: string): Job {
    const job = this.#jobs.get(jobId);
    if (!job) throw new Refusal(404, "job_not_found", "There is no such job.");
    return job;
  }

  async cancel(jobId: string): Promise<Job> {
    const job = this.job(jobId);
    if (job === this.#active?.job) await this.endWorker();
    return job;
  }

  async endWorker() {
    if (this.#active) this.#active.job.status = "cancelling";
    this.#worker?.process.kill("SIGKILL");
    await this.#worker?.exited;
  }

  health() {
    const audioModels = [...(this.#worker?.latentLengthByAudioModel ?? [])];
    const audioModelIds = audioModels.map(([modelId]) => modelId);
    const textModelId = this.#worker?.textModelId ?? null;
    return {
      activeJobId: this.#active?.job.jobId ?? null,
      workerPid: this.#worker?.process.pid ?? null,
      acceptingJob: !this.#active,
      models: {
        stableAudio: {
          persistent: true,
          loaded: audioModels.length > 0,
          t5Loaded: audioModels.length > 0,
          conditionerModelIds: audioModelIds,
          ditEntries: audioModels.map(([modelId, latentLength]) => ({ modelId, latentLength })),
          decoderIds: audioModelIds,
          encoderIds: [],
          latentEntries: 0,
        },
        qwen: { loaded: textModelId !== null, modelId: textModelId },
      },
    };
  }

  #startWorker(): Worker {
    const { instanceId, workerPidPath } = this.bootstrap;
    const args = ["worker", "--parent-pid", String(process.pid)];
    const child = fork(process.argv[1] as string, args, { detached: true });
    // Whole or not at all: the host reads it as soon as it has the answer to its submission.
    const announcement = JSON.stringify({ pid: child.pid, instanceId, parentPid: process.pid });
    writeFileSync(`${workerPidPath}.partial`, announcement, { mode: 0o600 });
    renameSync(`${workerPidPath}.partial`, workerPidPath);

    child.on("message", (report: WorkerReport) => this.#onReport(report));
    const exited = new Promise<void>((resolve) =>
      child.once("exit", () => resolve(this.#onWorkerExit())),
    );
    return { process: child, exited, latentLengthByAudioModel: new Map(), textModelId: null };
  }

  #onReport(report: WorkerReport) {
    if (this.#active?.job.status !== "running" || !this.#worker) return;
    const { job, submission } = this.#active;
    Object.assign(job, report);
    if (job.status !== "running") this.#active = undefined;
    if (job.status === "failed") return;
    // A worker that reports anything but failure has its model loaded.
    if (submission.kind === "qwen") this.#worker.textModelId = submission.modelId;
    else {
      const latentLength = Math.ceil(submission.payload.seconds * LATENTS_PER_SECOND);
      this.#worker.latentLengthByAudioModel.set(submission.modelId, latentLength);
    }
  }

  #onWorkerExit() {
    rmSync(this.bootstrap.workerPidPath, { force: true });
    const job = this.#active?.job;
    this.#worker = this.#active = undefined;
    if (job?.status === "cancelling") job.status = "cancelled";
    else if (job) {
      job.status = "failed";
      job.error = { code: "worker_crashed", message: "The inference worker ended unexpectedly." };
    }
  }

  #assertPathsInsideRoots({ kind, payload }: Submission) {
    const assertInside = (root: string, path: string) => {
      if (resolve(path).startsWith(root + sep)) return;
      throw new Refusal(422, "invalid_path", `A job may not reach outside ${root}.`);
    };
    assertInside(
      this.bootstrap.modelsRoot,
      kind === "qwen" ? payload.modelPath : payload.weightsPath,
    );
    if (kind === "qwen") return;
    assertInside(this.bootstrap.libraryRoot, payload.outputPath);
    if (payload.a2aAudioPath) assertInside(this.bootstrap.libraryRoot, payload.a2aAudioPath);
  }
}
