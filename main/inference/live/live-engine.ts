import { randomUUID } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import type { InstrumentId } from "../../../shared/instruments";
import type { HelperOperation } from "../../../shared/instruments/helper-contract";
import type { LiveSession, LiveSessionAnswer } from "../../../shared/instruments/live-session";
import { oneAfterAnother } from "../../../shared/one-after-another";
import type { ChildExit } from "../../frame/child-processes";
import { releaseLiveInference, reserveLiveInference } from "../inference-lease";
import { hasAnyNonterminalInferenceJob } from "../jobs/job-store";
import { stopSidecar } from "../sidecar/supervisor";
import { type LiveHelper, LiveHelperRuntime } from "./helper-process";
import { helperFault } from "./helper-protocol";
import { parseHelperSession, parseStatusResult, type ResultMode } from "./helper-results";
import {
  ANOTHER_SESSION_ACTIVE,
  admissionClosedError,
  HelperRequestError,
  HelperSessionFailedError,
  helperPublicError,
  isAdmissionClosedError,
  isFatalSessionError,
  isTransportFailure,
  liveConflict,
  logFailure,
  MagentaLiveError,
  SESSION_NOT_FOUND,
} from "./live-errors";
import { resolveLiveModel } from "./live-models";
import { type LiveStart, parseLiveStart, type RequestFields } from "./live-validation";
import {
  helperStartPayload,
  newLiveSession,
  publicSessionWithHelperStatus,
} from "./session-record";

const HEALTH_INTERVAL_MS = 5000;
const HEALTH_FAILURES_THAT_END = 2;
const RELAUNCH_PAUSE_MS = 100;
const NO_SESSION = { session: null };

const COLLABORATORS = {
  launchHelper: (): LiveHelper => new LiveHelperRuntime(),
  resolveModel: resolveLiveModel,
  hasUnfinishedJobs: hasAnyNonterminalInferenceJob,
  stopSidecar,
  healthIntervalMs: HEALTH_INTERVAL_MS,
};

/**
 * One start's hold on the lease, with all that came of it. Late work finds its own reservation
 * and never a newer one's session.
 */
interface Reservation {
  readonly instrumentId: InstrumentId;
  /** False while the start still waits for its turn. */
  hasBegun: boolean;
  /** From the launch until its termination is confirmed. */
  helper?: LiveHelper;
  /** The host itself ends this helper, so its exit is no crash. */
  stopping?: LiveHelper;
  session?: LiveSession;
  lastNoteSequence: number;
  healthTimer?: NodeJS.Timeout;
}

/** One request to the helper, and what it changes. */
export interface LiveMutation {
  op: HelperOperation;
  payload?: object;
  responseMode?: ResultMode;
  /** The host's part of the new record. The helper's answer is merged over it. */
  change?: Partial<LiveSession>;
  /** Where a request went unanswered, may the session go on? A note that hangs, say, may not. */
  survivesSilence?: boolean;
  logScopes: [request: string, teardown: string];
  sensitivePath?: string;
}

/**
 * The life of the one live session. Its operations run one after another, and a close or an
 * emergency stop fails all that are queued or running. The lease is never freed beside a helper.
 */
export class LiveEngine {
  readonly #with: typeof COLLABORATORS;
  readonly #runTransition = oneAfterAnother();
  #reservation: Reservation | undefined;
  /** Moves with every close, release of a close, and emergency stop. */
  #lifecycleGeneration = 0;
  #admissionGateCount = 0;
  #emergencyStop: Promise<LiveSessionAnswer<null>> | undefined;

  constructor(collaborators: Partial<typeof COLLABORATORS> = {}) {
    this.#with = { ...COLLABORATORS, ...collaborators };
  }

  /** Takes the lease at the call, so a second start is refused before the first has its turn. */
  readonly startLiveInference = async (input: RequestFields): Promise<LiveSessionAnswer> => {
    const start = parseLiveStart(input);
    const assertCurrent = this.#admit();
    if (!reserveLiveInference()) throw liveConflict(ANOTHER_SESSION_ACTIVE);
    const reservation: Reservation = {
      instrumentId: start.instrumentId,
      hasBegun: false,
      lastNoteSequence: -1,
    };
    this.#reservation = reservation;

    return this.#runTransition(async () => {
      reservation.hasBegun = true;
      try {
        return { session: await this.#start(reservation, start, assertCurrent) };
      } catch (error) {
        logFailure("startup failed", error, reservation.helper?.secrets);
        await this.#tearDownOrLog(reservation, "startup teardown failed");
        throw helperPublicError(error);
      }
    });
  };

  readonly getLiveInferenceStatus = (): Promise<LiveSessionAnswer<LiveSession | null>> =>
    this.#runAdmittedTransition(async () => {
      const reservation = this.#reservation;
      const { helper, session } = reservation ?? {};
      if (!reservation || !helper || !session) return NO_SESSION;
      // Nobody is left to ask, and the page needs the id to send the stop again.
      if (helper.hasExited) return { session };
      try {
        if (await this.#mergeStatus(reservation, helper))
          return { session: reservation.session ?? null };
        await this.#tearDown(reservation);
        return NO_SESSION;
      } catch (error) {
        logFailure("status request failed", error, helper.secrets);
        if (isFatalSessionError(error))
          await this.#tearDownOrLog(reservation, "status teardown failed");
        throw helperPublicError(error);
      }
    });

  /** `plan` sees the session as the operations before it left it, and may refuse. */
  readonly applyLiveMutation = (
    sessionId: string,
    plan: (session: LiveSession) => LiveMutation,
    noteSequence?: number,
  ): Promise<LiveSessionAnswer> =>
    this.#runAdmittedTransition(async (assertCurrent) => {
      if (noteSequence !== undefined) this.#assertNewerSequence(noteSequence);
      const { reservation, helper, session } = this.#requireSession(sessionId);
      const mutation = plan(session);
      try {
        const result = await helper.request(mutation.op, { sessionId, ...mutation.payload });
        const answer = parseHelperSession(result, mutation.responseMode ?? "operation");
        assertCurrent();
        // Read anew: the helper's exit may have marked the record meanwhile.
        const changed = { ...reservation.session, ...mutation.change } as LiveSession;
        reservation.session = publicSessionWithHelperStatus(changed, answer);
        reservation.lastNoteSequence = noteSequence ?? reservation.lastNoteSequence;
        return { session: reservation.session };
      } catch (error) {
        const [requestScope, teardownScope] = mutation.logScopes;
        const { authToken, paths } = helper.secrets;
        logFailure(requestScope, error, {
          authToken,
          paths: [mutation.sensitivePath ?? "", ...paths],
        });
        if (
          isFatalSessionError(error) ||
          (isTransportFailure(error) && !mutation.survivesSilence)
        ) {
          await this.#tearDownOrLog(reservation, teardownScope);
        }
        throw helperPublicError(error);
      }
    });

  readonly stopLiveInference = (sessionId: string) =>
    this.#runAdmittedTransition(() =>
      this.#reservation
        ? this.#stopGracefully(this.#requireSession(sessionId).reservation)
        : NO_SESSION,
    );

  /** Clears away what a failed start has left. A start that waits behind it keeps its lease. */
  readonly recoverFailedLiveInference = () =>
    this.#runAdmittedTransition(() => {
      const reservation = this.#reservation;
      if (reservation?.session)
        throw liveConflict("Stop the active live inference session by its session ID");
      return reservation?.hasBegun ? this.#stopGracefully(reservation) : NO_SESSION;
    });

  /** Never waits for a turn. Whoever calls while it runs shares it. */
  readonly emergencyStopLiveInference = (): Promise<LiveSessionAnswer<null>> => {
    if (this.#emergencyStop) return this.#emergencyStop;
    this.#lifecycleGeneration += 1;
    const reservation = this.#reservation;
    if (!reservation) return Promise.resolve(NO_SESSION);
    this.#emergencyStop = this.#tearDownOrRefuse(reservation, "emergency teardown failed").finally(
      () => {
        this.#emergencyStop = undefined;
      },
    );
    return this.#emergencyStop;
  };

  readonly emergencyStopLiveInferenceForInstrument = async (instrumentId: InstrumentId) => {
    if (this.#reservation?.instrumentId === instrumentId) await this.emergencyStopLiveInference();
  };

  /**
   * Admits nothing more until the answered function is called. An instrument can't close the
   * session of another.
   */
  readonly beginLiveInferenceClose = (instrumentId?: InstrumentId): (() => void) => {
    const active = this.#reservation?.instrumentId;
    if (instrumentId && active && active !== instrumentId) return () => {};
    this.#admissionGateCount += 1;
    this.#lifecycleGeneration += 1;
    this.#reservation?.helper?.abortRequests();

    let isReleased = false;
    return () => {
      if (isReleased) return;
      isReleased = true;
      this.#admissionGateCount -= 1;
      this.#lifecycleGeneration += 1;
    };
  };

  /** Answers the check that fails once the work which is admitted now has been overtaken. */
  #admit() {
    if (this.#admissionGateCount > 0 || this.#emergencyStop) throw admissionClosedError();
    const generation = this.#lifecycleGeneration;
    return () => {
      if (generation !== this.#lifecycleGeneration) throw admissionClosedError();
    };
  }

  async #runAdmittedTransition<Answer>(
    operation: (assertCurrent: () => void) => Answer | Promise<Answer>,
  ) {
    const assertCurrent = this.#admit();
    return this.#runTransition(async () => {
      assertCurrent();
      const answer = await operation(assertCurrent);
      assertCurrent();
      return answer;
    });
  }

  #requireSession(sessionId: string) {
    const reservation = this.#reservation;
    const { helper, session } = reservation ?? {};
    if (reservation && helper && session?.id === sessionId) return { reservation, helper, session };
    throw new MagentaLiveError(404, "session_not_found", SESSION_NOT_FOUND);
  }

  #assertNewerSequence(sequence: number) {
    if (sequence > (this.#reservation?.lastNoteSequence ?? -1)) return;
    throw new MagentaLiveError(
      409,
      "stale_note_sequence",
      "Note snapshot sequence must be newer than the last accepted snapshot",
    );
  }

  async #start(reservation: Reservation, start: LiveStart, assertCurrent: () => void) {
    assertCurrent();
    const modelPaths = this.#with.resolveModel(start.modelId, start.instrumentId);
    await this.#assertNoJobs();
    assertCurrent();
    await this.#with.stopSidecar();
    assertCurrent();
    await this.#assertNoJobs();

    const sessionId = randomUUID();
    const launch = () =>
      this.#launch(reservation, helperStartPayload(sessionId, start, modelPaths), assertCurrent);
    const { helper, answer } = await launch().catch(async (error) => {
      if (!(error instanceof HelperRequestError && error.code === "midi_unavailable")) throw error;
      await this.#terminateHelper(reservation);
      await delay(RELAUNCH_PAUSE_MS);
      assertCurrent();
      console.warn("[magenta-live] CoreMIDI startup was interrupted; restarting the helper once");
      return launch();
    });

    assertCurrent();
    if (answer.sessionId !== sessionId) throw helperFault("started an unexpected session");
    reservation.session = newLiveSession(sessionId, start);
    this.#startHealthMonitor(reservation, helper);
    return reservation.session;
  }

  async #assertNoJobs() {
    if (!(await this.#with.hasUnfinishedJobs())) return;
    throw liveConflict(
      "Wait for finite inference jobs to finish or cancel them before starting live inference",
    );
  }

  async #launch(reservation: Reservation, payload: object, assertCurrent: () => void) {
    assertCurrent();
    const helper = this.#with.launchHelper();
    reservation.helper = helper;
    void helper.exited.then((exit) => this.#handleExit(reservation, helper, exit));
    await helper.waitForHandshake(assertCurrent);
    assertCurrent();
    return {
      helper,
      answer: parseHelperSession(await helper.request("start", payload), "operation"),
    };
  }

  /** False when the helper has no session. */
  async #mergeStatus(reservation: Reservation, helper: LiveHelper) {
    const status = parseStatusResult(await helper.request("status"));
    if (!status || !reservation.session) return false;
    reservation.session = publicSessionWithHelperStatus(reservation.session, status);
    return true;
  }

  #startHealthMonitor(reservation: Reservation, helper: LiveHelper) {
    let failures = 0;
    // Polls that piled up behind a long operation would keep the notes behind them waiting.
    let isQueued = false;

    const poll = async () => {
      isQueued = false;
      if (this.#admissionGateCount > 0 || !reservation.healthTimer) return;
      try {
        if (!(await this.#mergeStatus(reservation, helper))) throw new HelperSessionFailedError();
        failures = 0;
      } catch (error) {
        if (isAdmissionClosedError(error)) return;
        failures += 1;
        if (failures < HEALTH_FAILURES_THAT_END && !(error instanceof HelperSessionFailedError))
          return;
        logFailure("helper health failed", error, helper.secrets);
        await this.#tearDownOrLog(reservation, "health teardown failed");
      }
    };
    reservation.healthTimer = setInterval(() => {
      if (isQueued) return;
      isQueued = true;
      void this.#runTransition(poll);
    }, this.#with.healthIntervalMs).unref();
  }

  #handleExit(reservation: Reservation, helper: LiveHelper, { code, signal }: ChildExit) {
    if (reservation.helper !== helper) return;
    if (reservation.stopping !== helper) {
      logFailure(
        "helper exited unexpectedly",
        helperFault(`exited code=${code} signal=${signal}`),
        helper.secrets,
      );
      markFailed(reservation);
    }
    // Also after an exit that we asked for: the stop may have given up before it came.
    void this.#runTransition(async () => {
      if (reservation.helper === helper)
        await this.#tearDownOrLog(reservation, "unexpected-exit teardown failed");
    });
  }

  async #stopGracefully(reservation: Reservation) {
    const helper = beginStopping(reservation);
    if (helper && !helper.hasExited) {
      await helper
        .request("shutdown")
        .catch((error) => logFailure("graceful shutdown request failed", error, helper.secrets));
    }
    return this.#tearDownOrRefuse(reservation, "teardown failed");
  }

  async #tearDownOrRefuse(reservation: Reservation, scope: string) {
    const secrets = reservation.helper?.secrets;
    try {
      await this.#tearDown(reservation);
      return NO_SESSION;
    } catch (error) {
      logFailure(scope, error, secrets);
      throw helperPublicError(error);
    }
  }

  /** For callers that have a failure of their own to tell, or nobody to tell. */
  async #tearDownOrLog(reservation: Reservation, scope: string) {
    await this.#tearDownOrRefuse(reservation, scope).catch(() => {});
  }

  /** When the helper's end can't be confirmed, the session stays as "failed" and keeps the lease. */
  async #tearDown(reservation: Reservation) {
    markFailed(reservation);
    await this.#terminateHelper(reservation);
    if (this.#reservation !== reservation) return;
    this.#reservation = undefined;
    releaseLiveInference();
  }

  async #terminateHelper(reservation: Reservation) {
    const helper = beginStopping(reservation);
    await helper?.terminate();
    if (reservation.helper === helper) reservation.helper = undefined;
  }
}

function beginStopping(reservation: Reservation) {
  clearHealthTimer(reservation);
  reservation.stopping = reservation.helper;
  return reservation.helper;
}

function markFailed(reservation: Reservation) {
  clearHealthTimer(reservation);
  reservation.session &&= {
    ...reservation.session,
    status: "failed",
    updatedAt: new Date().toISOString(),
  };
}

function clearHealthTimer(reservation: Reservation) {
  clearInterval(reservation.healthTimer);
  reservation.healthTimer = undefined;
}
