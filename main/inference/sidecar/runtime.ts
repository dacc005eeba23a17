/*
 * Owns one sidecar process from spawn to cleanup. The constructor launches it and hands over its
 * identity on standard input. The handshake and health methods then check that the answers come
 * from this very process, and `requestJob` carries the work. To end it, `requestShutdown` asks
 * first and `terminate` follows with signals, the worker and the files. The fields `exit`,
 * `intentionalExit` and `#isSilent` link these steps: they tell whether the process has gone,
 * whether that was wanted, and whether asking is worth the wait.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { lstatSync, rmSync } from "node:fs";
import { errorMessage } from "../../../shared/errors";
import { type Child, type ChildExit, launchChild } from "../../frame/child-processes";
import { unlessAbsent } from "../../frame/storage-errors";
import {
  parseHandshake,
  parseSidecarJob,
  validateHandshake,
  validateRuntimeHealth,
} from "./answers";
import { type LaunchPlan, sanitizedSidecarEnvironment } from "./launch-plan";
import { SIDECAR_PROTOCOL_VERSION } from "./protocol";
import { type RequestOptions, requestJson, SidecarTimeoutError } from "./request-json";
import { readWorkerPid, removeWorkerPidFile, removeWorkerRuntimeDirectory } from "./worker-files";
import { endWorker } from "./worker-group";

/**
 * Shared by all runtimes of this host process, so the first has generation 1 and log lines of
 * successive launches can be told apart.
 */
let lastGeneration = 0;

/** One spawned sidecar process. Its token, socket and instance id die with it. */
export class SidecarRuntime {
  readonly generation = ++lastGeneration;
  readonly instanceId = randomUUID();
  readonly authToken = randomBytes(32).toString("hex");
  readonly socketPath: string;
  readonly workerPidPath: string;
  /**
   * Settles only after `exit` is set and the socket file has been dealt with, so whoever awaits it
   * can rely on both.
   */
  readonly exited: Promise<ChildExit>;
  readonly #child: Child;
  /** Set once the process has ended, or failed to start. */
  exit: ChildExit | undefined;
  /** The host itself ends the process, so its exit is no crash. */
  intentionalExit = false;
  /** Whether the last request about a job went unanswered. */
  #isSilent = false;

  constructor(
    { command, leadingArgs, cwd, socketPath, modelsRoot, libraryRoot }: LaunchPlan,
    private readonly appVersion: string,
  ) {
    this.socketPath = socketPath;
    // Next to the socket and just as unique: `sc-ab.sock` gives `sc-ab.worker.pid`.
    this.workerPidPath = socketPath.replace(/\.sock$/, ".worker.pid");
    const marker = process.env.TOLMIRA_RELEASE_SMOKE_MARKER;
    const markerArgs = marker ? ["--release-smoke-marker", marker] : [];
    const name = `sidecar:${this.generation}`;
    this.#child = launchChild({
      name,
      command,
      args: [...leadingArgs, "serve", "--socket", socketPath, ...markerArgs],
      cwd,
      env: sanitizedSidecarEnvironment(),
      onLine: (line, stream) => {
        if (line.trim())
          console[stream === "stdout" ? "info" : "error"](`[${name}] ${line.trimEnd()}`);
      },
    });
    // `exit` is set inside this chain and not by a second listener, so that `terminate` finds it
    // filled as soon as its wait is over.
    this.exited = this.#child.exited.then((exit) => {
      this.exit = exit;
      removeSocket(socketPath);
      return exit;
    });

    // On standard input, because anybody can read a command line or an environment.
    const bootstrap = {
      authToken: this.authToken,
      instanceId: this.instanceId,
      parentPid: process.pid,
      appVersion,
      protocolVersion: SIDECAR_PROTOCOL_VERSION,
      modelsRoot,
      libraryRoot,
      workerPidPath: this.workerPidPath,
    };
    // `end` also closes the stream, so the sidecar gets exactly one line and then the end of its
    // input.
    this.#child.process.stdin.end(`${JSON.stringify(bootstrap)}\n`);
    console.info(`[sidecar] spawned generation=${this.generation} pid=${this.pid ?? "unknown"}`);
  }

  get pid() {
    return this.#child.process.pid;
  }

  /**
   * The expected values come from this side: the id and version that were handed over, the pid of
   * the child and the host's own pid.
   */
  async verifiedHandshake(timeoutMs: number) {
    const handshake = parseHandshake(await requestJson(this, "/v1/handshake", { timeoutMs }));
    if (this.pid === undefined) throw new Error("Spawned sidecar has no PID");
    const { instanceId, appVersion } = this;
    validateHandshake(handshake, {
      instanceId,
      appVersion,
      childPid: this.pid,
      parentPid: process.pid,
    });
    return handshake;
  }

  async verifiedHealth(timeoutMs: number, options?: { requireAccepting?: boolean }) {
    const answer = await requestJson(this, "/v1/health", { timeoutMs });
    return validateRuntimeHealth(this, answer, options);
  }

  async requestJob(path: string, options?: RequestOptions) {
    try {
      const answer = await requestJson(this, path, options);
      // An answer that arrives ends the silence, even one that doesn't parse. In the same way an
      // HTTP error counts as an answer below, and only a timeout as silence.
      this.#isSilent = false;
      return parseSidecarJob(answer);
    } catch (error) {
      this.#isSilent = error instanceof SidecarTimeoutError;
      throw error;
    }
  }

  /** Asks politely, unless that would only be waiting. Whatever it answers, `terminate` follows. */
  async requestShutdown(timeouts: { unloadMs: number; shutdownMs: number }) {
    // Set before the first wait, because the process may already end while it unloads.
    this.intentionalExit = true;
    if (this.#isSilent) return;
    // Looks at `exit` at each call, so nothing is sent to a process that has ended after the first
    // request. Errors are swallowed, since `terminate` doesn't depend on the answer.
    const ask = (path: string, timeoutMs: number) =>
      this.exit ?? requestJson(this, path, { method: "POST", timeoutMs }).catch(() => {});
    await ask("/v1/unload", timeouts.unloadMs);
    await ask("/v1/shutdown", timeouts.shutdownMs);
  }

  /** Ends the sidecar and its worker. On failure their files stay, so that it can be tried again. */
  async terminate(graceMs: number) {
    this.intentionalExit = true;
    // Each signal gets its own grace period, so with 2000 ms the loop takes at most about 4
    // seconds. If SIGTERM was enough, the second wait ends at once.
    for (const signal of ["SIGTERM", "SIGKILL"] as const) {
      this.#child.signal(signal);
      await this.#exitWithin(graceMs);
    }
    // The worker is a process of its own and may outlive the sidecar, so it's ended separately by
    // the pid that was written down.
    const workerPid = readWorkerPid(this);
    const endingWorker = workerPid === null ? undefined : endWorker(workerPid, this.pid, graceMs);
    // Waits for the worker without throwing, so that a sidecar which is still alive is reported
    // first. The `await` after that check brings up the worker's own failure.
    await Promise.allSettled([endingWorker]);
    if (!this.exit) throw new Error("Inference sidecar did not exit after SIGKILL");
    await endingWorker;

    if (workerPid !== null) removeWorkerRuntimeDirectory(this.workerPidPath, workerPid);
    // Goes last: if removing the folder throws, the pid is still on record for another try.
    removeWorkerPidFile(this.workerPidPath);
  }

  /**
   * Resolves in either case and doesn't say which, so the caller looks at `exit`. Clearing the
   * timer keeps it from outliving the wait.
   */
  #exitWithin(timeoutMs: number) {
    return new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, timeoutMs);
      void this.exited.then(() => {
        clearTimeout(timer);
        resolve();
      });
    });
  }
}

/**
 * `lstatSync` doesn't follow links, so only a real socket at this path is removed. A failure is
 * just logged, because throwing here would make `exited` reject although the process has ended.
 */
function removeSocket(path: string) {
  try {
    if (unlessAbsent(() => lstatSync(path))?.isSocket()) rmSync(path, { force: true });
  } catch (error) {
    console.warn(`[sidecar] failed to remove socket: ${errorMessage(error)}`);
  }
}
