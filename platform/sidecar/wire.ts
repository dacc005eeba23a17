/** The one line on standard input. */
export interface Bootstrap {
  authToken: string;
  instanceId: string;
  parentPid: number;
  appVersion: string;
  modelsRoot: string;
  libraryRoot: string;
  workerPidPath: string;
}

export interface AudioPayload {
  prompt: string;
  outputPath: string;
  weightsPath: string;
  seconds: number;
  steps: number;
  seed: number;
  a2aAudioPath: string | null;
  sigmaMax: number;
}

export interface TextPayload {
  prompt: string;
  system: string | null;
  modelPath: string;
}

export type Submission = { jobId: string; modelId: string } & (
  | { kind: "stable-audio"; payload: AudioPayload }
  | { kind: "qwen"; payload: TextPayload }
);

export interface Job {
  jobId: string;
  status: "queued" | "running" | "cancelling" | "completed" | "failed" | "cancelled";
  progress: number;
  result: object | null;
  error: { code: string; message: string } | null;
}

/** What the worker tells the server of the job in hand. */
export type WorkerReport = Partial<Omit<Job, "jobId">>;

export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}
