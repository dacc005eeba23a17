import { describeFailure, isApiError } from "../../api/api-client";
import { poll } from "../../api/polling";
import { reconcileListById } from "../../api/structural-reuse";
import {
  createMediaElementPlayback,
  type MediaElementPlayback,
} from "../../playback/engine/media-element-playback";
import { Store } from "../../ui/store";
import { isActiveJob, jobDisplayTitle, type RecentJob, recentJobsApi } from "./recent-jobs";

const POLL_MS = 2000;

export interface RecentJobsState {
  /** Null until the first load has ended. */
  jobs: RecentJob[] | null;
  /** Cleared by the next good answer. */
  loadError: string | null;
  /** Stays until the user's next action. */
  actionError: string | null;
  /** Why local inference is unavailable. */
  statusError: string | null;
  busyJobId: string | null;
  preview: JobPreview | null;
}

export interface JobPreview {
  jobId: string;
  playback: MediaElementPlayback;
  /** Null while the audio is being fetched. */
  url: string | null;
}

interface DiskGuard {
  ensureDiskSpaceForGeneration(): Promise<boolean>;
  reportGenerationRefusal(error: unknown): unknown;
}

/** The recent generations while their panel is open: the polled list, its actions and one preview. */
export class RecentJobsStore {
  readonly #api: typeof recentJobsApi;
  readonly state = new Store<RecentJobsState>({
    jobs: null,
    loadError: null,
    actionError: null,
    statusError: null,
    busyJobId: null,
    preview: null,
  });
  #open: AbortController | undefined;
  #load: { request: AbortController; done: Promise<void> } | undefined;
  #audioRequest: AbortController | undefined;

  constructor({ api = recentJobsApi } = {}) {
    this.#api = api;
  }

  /** Loads and polls. Returns the function that ends every request, timer and sound. */
  open() {
    this.#open = new AbortController();
    void this.#loadFirst(this.#open.signal);
    const stopPolling = poll(() => this.#load?.done ?? this.#reload(), { everyMs: POLL_MS });
    return () => {
      stopPolling();
      this.#open?.abort();
      this.#load?.request.abort();
      this.#dropPreview();
    };
  }

  stop(job: RecentJob) {
    return this.#act(job, () => this.#api.stop(job));
  }

  delete(job: RecentJob) {
    if (this.state.current.preview?.jobId === job.id) this.#dropPreview();
    return this.#act(job, () => this.#api.delete(job));
  }

  retry(job: RecentJob, disk: DiskGuard) {
    return this.#act(job, async () => {
      if (!(await disk.ensureDiskSpaceForGeneration())) return;
      try {
        await this.#api.retry(job);
        this.state.set({ statusError: null });
      } catch (error) {
        disk.reportGenerationRefusal(error);
        if (isApiError(error) && error.status === 503)
          this.state.set({ statusError: describeFailure(error) });
        throw error;
      }
    });
  }

  restartService() {
    this.state.set({ statusError: null, actionError: null, loadError: null });
    return this.#afterService(this.#api.restartService());
  }

  async play(job: RecentJob) {
    this.#dropPreview();
    const request = new AbortController();
    this.#audioRequest = request;
    const playback = createMediaElementPlayback({
      metadata: () => ({ title: jobDisplayTitle(job), kind: job.projectKind ?? undefined }),
      // Another player took over. Audio that is here stays, paused; a fetch is given up.
      onDeactivate: () => {
        const { preview } = this.state.current;
        if (preview?.playback === playback && preview.url === null) this.#dropPreview();
      },
      onError: ({ message }) => this.state.set({ actionError: message }),
    });
    this.state.set({ preview: { jobId: job.id, playback, url: null }, actionError: null });
    playback.claim();
    try {
      const audio = await this.#api.audio(job, request.signal);
      if (request.signal.aborted) return;
      this.state.set({ preview: { jobId: job.id, playback, url: URL.createObjectURL(audio) } });
    } catch (error) {
      if (request.signal.aborted) return;
      this.#dropPreview();
      this.state.set({ actionError: describeFailure(error) });
    }
  }

  async #loadFirst(signal: AbortSignal) {
    await this.#reload();
    if (signal.aborted || !this.state.current.jobs?.some(isActiveJob)) return;
    await this.#afterService(this.#api.wakeService(signal), signal);
  }

  async #afterService(answer: Promise<unknown>, signal?: AbortSignal) {
    try {
      await answer;
      this.state.set({ statusError: null });
      await this.#reload();
    } catch (error) {
      if (!signal?.aborted) this.state.set({ statusError: describeFailure(error) });
    }
  }

  async #act(job: RecentJob, action: () => Promise<unknown>) {
    this.state.set({ busyJobId: job.id, actionError: null });
    await action().catch((error) => this.state.set({ actionError: describeFailure(error) }));
    await this.#reload();
    if (this.state.current.busyJobId === job.id) this.state.set({ busyJobId: null });
  }

  /** Takes the place of a load that is under way, whose answer would be out of date. */
  async #reload() {
    if (this.#open?.signal.aborted) return;
    this.#load?.request.abort();
    const request = new AbortController();
    this.#load = { request, done: this.#fetchJobs(request.signal) };
    await this.#load.done;
    if (this.#load?.request === request) this.#load = undefined;
  }

  async #fetchJobs(signal: AbortSignal) {
    try {
      const answer = await this.#api.list(signal);
      if (signal.aborted) return;
      const jobs = reconcileListById(this.state.current.jobs ?? [], answer, ({ id }) => id);
      const previewed = jobs.find(({ id }) => id === this.state.current.preview?.jobId);
      if (previewed?.status !== "completed") this.#dropPreview();
      this.state.set({ jobs, loadError: null });
    } catch (error) {
      if (!signal.aborted)
        this.state.set({ jobs: this.state.current.jobs ?? [], loadError: describeFailure(error) });
    }
  }

  #dropPreview() {
    const { preview } = this.state.current;
    this.#audioRequest?.abort();
    this.state.set({ preview: null });
    preview?.playback.destroy();
    if (preview?.url) URL.revokeObjectURL(preview.url);
  }
}
