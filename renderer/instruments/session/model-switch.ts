import type { LiveModelId } from "../../../shared/instruments/live-controls";
import type { LiveSession } from "../../../shared/instruments/live-session";
import { errorText } from "../../api/api-client";
import type { ActionScope } from "./action-scope";
import type { InstrumentSession } from "./instrument-session";

/** "retained": the previous session couldn't be stopped, and plays on. */
type LiveModelSwitchOutcome = "switched" | "restored" | "retained" | "failed";

interface LiveModelSwitchRuntime<Live extends LiveSession> {
  /** The previous session is gone, and no other has started yet. */
  afterStop?(): void;
  /** Brings a session that has just started to where the previous one was. */
  settle(started: Live, was: { playing: boolean; restored: boolean }): Promise<Live>;
}

/** Replaces the session by one of another model. If that won't start, the previous model returns. */
export class ModelSwitch<Live extends LiveSession> {
  /** What went wrong without stopping the switch. */
  readonly warnings: string[] = [];

  constructor(
    private readonly session: InstrumentSession<Live>,
    private readonly scope: ActionScope,
  ) {}

  /** Leaves the session, its phase and its error text as they are to be shown. */
  async run(
    previous: Live,
    targetModelId: LiveModelId,
    runtime: LiveModelSwitchRuntime<Live>,
  ): Promise<LiveModelSwitchOutcome> {
    const { session, scope } = this;
    const { texts } = session.instrument;

    const stop = await scope.attempt(this.#stop(previous.id, texts.stopNotConfirmed));
    if (stop.failed) {
      const reason = errorText(stop.error, texts.couldNotSwitch);
      const retained = await this.#findRunning(previous.id);
      if (retained) return this.#end("retained", retained, [reason, texts.sessionRetained]);
      session.fail(null, reason);
      return "failed";
    }
    session.take(null);
    runtime.afterStop?.();

    let replacement: Live | null = null;
    const earlierWarnings = this.warnings.length;
    const playing = previous.transport === "playing";
    const begin = async (modelId: LiveModelId, restored: boolean) => {
      replacement = await this.#start(modelId, restored);
      const settled = replacement && (await runtime.settle(replacement, { playing, restored }));
      await scope.wait(session.instrument.keepModel(scope, modelId));
      return settled;
    };

    const target = await scope.attempt(begin(targetModelId, false));
    if (!target.failed) return this.#end("switched", target.value, this.warnings);

    const reason = errorText(target.error, texts.couldNotSwitch);
    this.warnings.length = earlierWarnings;
    const recovery = await scope.attempt(
      this.#discard(replacement).then(() => begin(previous.modelId, true)),
    );
    if (!recovery.failed) {
      return this.#end("restored", recovery.value, [reason, texts.modelRestored, ...this.warnings]);
    }

    const recoveryReason = errorText(recovery.error, texts.couldNotRestart);
    const bothReasons = `${reason} The previous model could not be restored: ${recoveryReason}`;
    // A start whose answer was lost has left a session all the same.
    const survivor = await this.#findRunning();
    if (!survivor) {
      session.fail(null, bothReasons);
      return "failed";
    }
    await scope.attempt(Promise.resolve(session.instrument.keepModel(scope, survivor.modelId)));
    return this.#end("failed", survivor, [bothReasons]);
  }

  /** Plays a session, and fails with the given words unless the answer shows that. */
  async play({ id }: Live, notConfirmed: string) {
    const answer = await this.scope.api.setTransport(id, "playing");
    const live = this.session.runningSessionWithId(answer, id);
    if (live?.transport !== "playing") throw new Error(notConfirmed);
    return live;
  }

  /** Plays a session. As long as it still runs, staying paused is only worth a warning. */
  playOrWarn(live: Live) {
    const notResumed = "Playback could not be resumed.";
    return this.warnOnFailure(live, this.play(live, notResumed), notResumed);
  }

  async warnOnFailure({ id }: Live, step: Promise<Live>, fallback: string) {
    const result = await this.scope.attempt(step);
    if (!result.failed) return result.value;
    const running = await this.#findRunning(id);
    if (!running) throw result.error;
    this.warnings.push(errorText(result.error, fallback));
    return running;
  }

  async #start(modelId: LiveModelId, restored: boolean) {
    const { instrument } = this.session;
    const request = instrument.startRequest(modelId);
    if (!request) return null;
    const started = this.session.own(await this.scope.api.start(request));
    if (started?.status === "running" && started.modelId === modelId) return started;
    throw new Error(
      instrument.texts[restored ? "restorationNotConfirmed" : "replacementNotConfirmed"],
    );
  }

  async #stop(sessionId: string, notConfirmed = this.session.instrument.texts.couldNotSwitch) {
    if (await this.scope.api.stop(sessionId)) throw new Error(notConfirmed);
  }

  /** Clears away what a failed attempt has left. */
  async #discard(replacement: Live | null) {
    const { api } = this.scope;
    if (!replacement) return void (await api.cleanupFailedStart());
    const { discardNotConfirmed } = this.session.instrument.texts;
    const stop = await this.scope.attempt(this.#stop(replacement.id, discardNotConfirmed));
    if (stop.failed && (await api.status())?.id === replacement.id) throw stop.error;
  }

  async #findRunning(id?: string) {
    const { value: status } = await this.scope.attempt(this.scope.api.status());
    return status ? this.session.runningSessionWithId(status, id ?? status.id) : null;
  }

  #end(outcome: LiveModelSwitchOutcome, live: Live | null, sentences: (string | undefined)[]) {
    this.session.setError(sentences.filter(Boolean).join(" "));
    this.session.take(live);
    return outcome;
  }
}
