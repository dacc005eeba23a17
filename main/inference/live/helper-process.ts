/*
 * Launches one helper process, proves its identity, passes requests to it and ends it with
 * everything it started. The constructor spawns the program and writes the bootstrap to its
 * standard input; `waitForHandshake` then tries until the helper answers correctly and its two
 * files pass their checks. That success decides how `terminate` works: on the whole process group
 * after it, on the direct child before it. The recorded exit is shared state that cuts pauses
 * short and ends the wait for a handshake.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import { app } from "#desktop";
import { errorMessage } from "../../../shared/errors";
import {
  type HelperOperation,
  type LiveHelperBootstrap,
  MAGENTA_LIVE_PROTOCOL_VERSION,
} from "../../../shared/instruments/helper-contract";
import { type Child, type ChildExit, launchChild } from "../../frame/child-processes";
import {
  type ProcessGroupState,
  probeProcessGroup,
  signalProcessGroup,
} from "../../frame/process-groups";
import { withTimeLimit } from "../../frame/waiting";
import { modelRootAbs } from "../../models/store/store-paths";
import { sanitizedEnvironment } from "../helper-surroundings";
import {
  helperCommand,
  removePidFile,
  removeSocket,
  runtimePaths,
  validatePidFile,
  validateSocket,
} from "./helper-files";
import {
  helperFault,
  type RequestTarget,
  requestHelper,
  validateMagentaHandshake,
} from "./helper-protocol";
import { type LogSecrets, logFailure } from "./live-errors";

/**
 * Milliseconds. A caller may replace single values and keeps the others.
 */
const TIMING = {
  startupMs: 30_000,
  handshakeMs: 1000,
  handshakePauseMs: 200,
  /** After SIGTERM, and again after SIGKILL. */
  graceMs: 5000,
  probePeriodMs: 100,
  exitConfirmationMs: 1000,
};

/** A launched helper, as far as the session needs it. */
export interface LiveHelper {
  /** Never rejects. */
  readonly exited: Promise<ChildExit>;
  readonly hasExited: boolean;
  readonly secrets: LogSecrets;
  /** Gives up with what `assertWanted` throws. */
  waitForHandshake(assertWanted: () => void): Promise<void>;
  request(op: HelperOperation, payload?: object): Promise<unknown>;
  abortRequests(): void;
  /** Completes when nothing of the helper is left. After a failure it can be called again. */
  terminate(): Promise<void>;
}

/** One helper process. Its token, socket and instance id die with it. */
export class LiveHelperRuntime implements LiveHelper {
  readonly exited: Promise<ChildExit>;
  readonly secrets: LogSecrets;
  readonly pid: number;
  readonly #bootstrap: LiveHelperBootstrap;
  readonly #target: RequestTarget;
  readonly #child: Child;
  readonly #timing: typeof TIMING;
  /**
   * Set before anyone who awaits `exited` goes on, because that promise is the one that sets it.
   */
  #exit: ChildExit | undefined;
  /** Until the helper has proven who it is, no process group is signalled. */
  #pidValidated = false;
  /**
   * Kept while a termination runs and after it has succeeded, cleared when it fails.
   */
  #termination: Promise<void> | undefined;

  constructor({ program = helperCommand(), timing = {} as Partial<typeof TIMING> } = {}) {
    const { socketPath, pidPath } = runtimePaths();
    const modelsRoot = modelRootAbs();
    const authToken = randomBytes(32).toString("hex");
    this.#timing = { ...TIMING, ...timing };
    this.#target = { socketPath, authToken, pendingRequestAborts: new Set() };
    // The secrets must be there before the spawn, since a failed spawn is already logged with
    // them. The socket and PID paths come last, where the tests look for them.
    this.secrets = {
      authToken,
      paths: [program.command, program.cwd, modelsRoot, socketPath, pidPath],
    };
    this.#bootstrap = {
      authToken,
      instanceId: randomUUID(),
      parentPid: process.pid,
      appVersion: app.getVersion(),
      protocolVersion: MAGENTA_LIVE_PROTOCOL_VERSION,
      socketPath,
      pidPath,
      modelsRoot,
    };

    this.#child = this.#spawn(program);
    this.exited = this.#child.exited.then((exit) => {
      this.#exit = exit;
      if (exit.error) logFailure("helper process error", exit.error, this.secrets);
      return exit;
    });
    const { pid, stdin } = this.#child.process;
    if (pid === undefined) throw helperFault("has no PID");
    this.pid = pid;
    // On standard input, because anybody can read a command line or an environment.
    stdin.end(`${JSON.stringify(this.#bootstrap)}\n`);
  }

  get hasExited() {
    return this.#exit !== undefined;
  }

  /**
   * Any failure of an attempt leads to another, for a helper that is still starting has no socket
   * to connect to. The loop ends with success, with what `assertWanted` throws, with the helper's
   * exit or at the deadline.
   */
  async waitForHandshake(assertWanted: () => void) {
    const deadline = Date.now() + this.#timing.startupMs;
    for (;;) {
      try {
        return await this.#shakeHands();
      } catch (error) {
        // Asked before the pause so that an abort takes effect at once, and after it because the
        // wish may have ended meanwhile.
        assertWanted();
        await this.#pause(this.#timing.handshakePauseMs);
        assertWanted();
        // Comes before the deadline, so that a helper that died is reported with its exit code and
        // not as a slow one.
        if (this.#exit) {
          throw helperFault(
            `exited during startup code=${this.#exit.code} signal=${this.#exit.signal}`,
          );
        }
        // Looked at only after a failed attempt, so there is at least one. An attempt begun at
        // 29.9 s still runs its course, so the whole wait can exceed 30 s by one attempt and its
        // pause.
        if (Date.now() >= deadline)
          throw helperFault(`did not become ready: ${errorMessage(error)}`);
      }
    }
  }

  request(op: HelperOperation, payload?: object) {
    return requestHelper(this.#target, op, payload);
  }

  abortRequests() {
    // Each abort takes itself out of the set, so the walk goes over a copy.
    for (const abort of [...this.#target.pendingRequestAborts]) abort();
  }

  /**
   * Callers share one run, and after a success they get the same completed promise. A failure
   * forgets the run before it is passed on, so the next call starts afresh.
   */
  terminate() {
    this.#termination ??= this.#terminateOnce().catch((error) => {
      this.#termination = undefined;
      throw error;
    });
    return this.#termination;
  }

  #spawn(program: { command: string; cwd: string }) {
    try {
      return launchChild({
        ...program,
        name: "magenta-live",
        args: ["serve"],
        env: sanitizedEnvironment(),
        // Its lines may name the user's files.
        onLine: () => {},
      });
    } catch (error) {
      logFailure("helper spawn failed", error, this.secrets);
      throw error;
    }
  }

  /**
   * The answer must name this launch and this PID, and both files must already exist and belong to
   * it. Only when all three checks have passed may the group be signalled.
   */
  async #shakeHands() {
    const expected = { ...this.#bootstrap, pid: this.pid };
    const handshake = await requestHelper(this.#target, "handshake", {}, this.#timing.handshakeMs);
    validateMagentaHandshake(handshake, expected);
    validateSocket(expected.socketPath);
    validatePidFile(expected.pidPath, expected);
    this.#pidValidated = true;
  }

  /**
   * Requests fail first, so nobody waits for a helper that is being ended. The files go last: if
   * the process can't be ended, they stay, and a repeated call comes back to them.
   */
  async #terminateOnce() {
    this.abortRequests();
    if (this.#pidValidated) await this.#terminateProcessGroup();
    else await this.#terminateDirectChild();
    removeSocket(this.#bootstrap.socketPath);
    removePidFile(this.#bootstrap.pidPath);
  }

  /**
   * Each signal gets its own grace, so a child that ignores SIGTERM takes up to 10 seconds by
   * default. For one that has already exited, the first wait ends at once.
   */
  async #terminateDirectChild() {
    for (const signal of ["SIGTERM", "SIGKILL"] as const) {
      this.#child.process.kill(signal);
      if (await this.#exitsWithin(this.#timing.graceMs)) return;
    }
    throw helperFault("direct child did not exit");
  }

  /** Also after the helper itself has gone: what it started may still play. */
  async #terminateProcessGroup() {
    const endWith = (signal: NodeJS.Signals) => {
      signalProcessGroup(this.pid, signal);
      return this.#probeUntil((state) => state === "exited");
    };
    // On macOS a group that holds only zombies is inaccessible for a moment.
    let state = await this.#probeUntil((found) => found !== "inaccessible");
    // A group found "exited" gets no signal at all. SIGKILL follows only if the group is still
    // "alive" when the grace after SIGTERM has run out; one still inaccessible by then makes the
    // call fail.
    if (state === "alive") state = await endWith("SIGTERM");
    if (state === "inaccessible") throw helperFault("process group exit could not be confirmed");
    if (state === "alive") state = await endWith("SIGKILL");
    if (state !== "exited") throw helperFault("process group did not exit");
    // The group may be gone before Node has reported the child's exit. Waiting for it makes
    // `hasExited` true once termination completes.
    if (!(await this.#exitsWithin(this.#timing.exitConfirmationMs)))
      throw helperFault("exit was not confirmed");
  }

  /** Answers the group's state when it is the wanted one, or when the grace has run out. */
  async #probeUntil(isWanted: (state: ProcessGroupState) => boolean) {
    // Probes at least once, even without any grace. With the defaults that is about 50 probes, 100
    // ms apart.
    const deadline = Date.now() + this.#timing.graceMs;
    for (;;) {
      const state = probeProcessGroup(this.pid);
      if (isWanted(state) || Date.now() >= deadline) return state;
      await this.#pause(this.#timing.probePeriodMs);
    }
  }

  /** The helper's exit cuts it short. */
  #pause(ms: number) {
    // After the exit `exited` is settled and would end every pause at once, and the probing loop
    // would spin. A plain delay takes over then.
    return this.#exit ? delay(ms) : this.#exitsWithin(ms);
  }

  #exitsWithin(ms: number) {
    // `exited` never rejects, so a rejection here means that the time ran out.
    return withTimeLimit(this.exited, ms, "Still running").then(
      () => true,
      () => false,
    );
  }
}
