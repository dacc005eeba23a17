import type { ProcessMetric } from "#desktop";
import { parseNativeSandboxWarning } from "./sandbox-warnings";

export interface DiagnosticEvent extends Partial<PageSample> {
  event:
    | "app-ready"
    | "app-shutdown"
    | "contents-created"
    | "contents-destroyed"
    | "navigation"
    | "media-started"
    | "media-paused"
    | "audio-state"
    | "renderer-gone"
    | "child-process-gone";
  reason?: string;
  exitCode?: number;
  serviceName?: string;
}

export interface PageSample {
  contentsId: number;
  pid: number;
  view: string;
  audible?: boolean;
}

const RECENT_LIMIT = 40;
const RECENT_MS = 120_000;
const REPORT_INTERVAL_MS = 5000;
const FOLLOW_UP_MS = 5000;

/** Remembers what processes and pages did lately, and logs it when the sandbox refuses a file. */
export class NativeSandboxDiagnostics {
  #events: ({ at: string } & DiagnosticEvent)[] = [];
  /** By pid, the least recently seen first. */
  readonly #samples = new Map<number, ProcessMetric & { seenAt: number }>();
  #lastReportAt = Number.NEGATIVE_INFINITY;
  #heldBack = 0;

  constructor(
    private readonly bundlePath: string,
    private readonly processes: () => ProcessMetric[],
    private readonly pages: () => PageSample[] = () => [],
    private readonly now = Date.now,
  ) {}

  record(event: DiagnosticEvent) {
    this.#sampleProcesses();
    const timed = { at: new Date(this.now()).toISOString(), ...event };
    this.#events = [...this.#recentEvents(), timed].slice(-RECENT_LIMIT);
    if (this.now() < this.#lastReportAt + FOLLOW_UP_MS)
      console.info("[native-sandbox:follow-up]", JSON.stringify(timed));
  }

  /** Takes a line of the system log. */
  receive(line: string) {
    const warning = parseNativeSandboxWarning(line, this.bundlePath);
    if (!warning) return;
    this.#sampleProcesses();
    const source = this.#samples.get(warning.pid);
    // A process that is younger than the warning has only inherited the pid.
    if (!source || source.creationTime > Date.parse(warning.at)) return;
    if (this.now() - this.#lastReportAt < REPORT_INTERVAL_MS) {
      this.#heldBack += 1;
      return;
    }

    const report = {
      warning,
      source,
      processes: [...this.#samples.values()],
      renderers: this.pages().slice(0, RECENT_LIMIT),
      recentEvents: this.#recentEvents(),
      suppressedSinceLastReport: this.#heldBack,
    };
    console.warn("[native-sandbox:warning]", JSON.stringify(report));
    this.#lastReportAt = this.now();
    this.#heldBack = 0;
  }

  #recentEvents() {
    return this.#events.filter(({ at }) => this.now() - Date.parse(at) <= RECENT_MS);
  }

  #sampleProcesses() {
    const seenAt = this.now();
    for (const [pid, sample] of this.#samples)
      if (seenAt - sample.seenAt > RECENT_MS) this.#samples.delete(pid);
    try {
      for (const { pid, creationTime, type, name, serviceName, sandboxed } of this.processes()) {
        this.#samples.delete(pid);
        this.#samples.set(pid, { pid, creationTime, type, name, serviceName, sandboxed, seenAt });
      }
    } catch {
      // The earlier samples serve until they are too old.
    }
    for (const pid of [...this.#samples.keys()].slice(0, -RECENT_LIMIT)) this.#samples.delete(pid);
  }
}
