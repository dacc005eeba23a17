import { errorMessage } from "../../shared/errors";
import { isRecord } from "../../shared/guards";
import { Store } from "../ui/store";
import { UnsavedWorkGate } from "./unsaved-work";

/** What a composer tells the guard about the preset that it has loaded. */
interface PresetGuardSession {
  presetId: string;
  presetName: string;
  dirty: boolean;
  /** Fails with an error whose message is meant for the user. */
  save(): Promise<unknown>;
  detach(): void;
}

interface LeaveQuestion {
  presetName: string;
  saving: boolean;
  error: string | null;
}

export interface HeldNavigation {
  proceed(): void;
  reset(): void;
}

/** Work that belongs to a page, and must be cancelled before the page is left. */
interface RunningWork {
  /** The page asks its own question, and settles the navigation by the answer. */
  askAbout(navigation: HeldNavigation): void;
  /** For a window that closes. Completes when the work has ended. */
  cancel(): Promise<void>;
}

/** For a page that corrects its own address: the user is not leaving. */
export const BYPASS_PRESET_GUARD_STATE = { bypassGeneratedAudioPresetGuard: true };

type ContinueAction = (session?: PresetGuardSession | null) => unknown;

interface PresetGuardRequest {
  kind: "navigation" | "replacement" | "external";
  session: PresetGuardSession;
  continueAction?: ContinueAction;
  cancelAction?(): void;
}

interface PendingRequest extends PresetGuardRequest {
  decision: Promise<boolean>;
  decide(proceeds: boolean): void;
}

/** Navigating, choosing another preset and quitting all meet here, in one question at a time. */
export class LeaveGuard {
  readonly unsavedWork = new UnsavedWorkGate();
  readonly state = new Store({ question: null as LeaveQuestion | null });
  #getSession: (() => PresetGuardSession | null) | undefined;
  #runningWork: RunningWork | undefined;
  #pending: PendingRequest | undefined;
  #criticalRuns = 0;
  #blockIsSilent = false;

  readonly registerSession = (getSession: () => PresetGuardSession | null) => {
    this.#getSession = getSession;
    return () => {
      if (this.#getSession === getSession) this.#getSession = undefined;
    };
  };

  readonly registerRunningWork = (work: RunningWork) => {
    this.#runningWork = work;
    return () => {
      if (this.#runningWork === work) this.#runningWork = undefined;
    };
  };

  /** Answers whether the action has run. It is given the preset that it may let go of. */
  readonly requestReplacement = (action: ContinueAction) => this.#request("replacement", action);

  /** Such work holds no navigation: only the end of the window would lose it. */
  readonly watchUnsavedWork = this.unsavedWork.watch;

  /** Answers whether the window may close. */
  readonly requestExternalLeave = async () => {
    const mustWait = this.#criticalRuns === 0 && !this.unsavedWork.isOpen();
    if (mustWait && !(await this.unsavedWork.pass())) return false;
    if (this.#runningWork) await this.#runningWork.cancel();
    return this.#request("external");
  };

  /** For work that must not be walked away from: until it ends, the answer is no. */
  readonly runWithNavigationBlocked = async <Result>(work: () => Result | Promise<Result>) => {
    this.#criticalRuns++;
    try {
      return await work();
    } finally {
      this.#criticalRuns--;
    }
  };

  /** Whether a navigation with this state has to wait for `settleNavigation`. */
  blocksNavigation(targetState: unknown, { fromHistory }: { fromHistory: boolean }) {
    this.#blockIsSilent = this.#criticalRuns > 0;
    if (this.#blockIsSilent || this.#runningWork) return true;
    const session = this.#getSession?.();
    if (!session) return false;
    // The history keeps an entry's marks, but they spoke for the navigation that made it.
    if (fromHistory && session.dirty) return true;
    const marks = isRecord(targetState) ? targetState : {};
    return (
      marks.bypassGeneratedAudioPresetGuard !== true &&
      marks.preserveGeneratedAudioPresetId !== session.presetId
    );
  }

  settleNavigation({ proceed, reset }: HeldNavigation) {
    if (this.#blockIsSilent) return reset();
    if (this.#runningWork) return this.#runningWork.askAbout({ proceed, reset });
    const session = this.#getSession?.();
    if (session?.dirty) {
      void this.#ask({ kind: "navigation", session, continueAction: proceed, cancelAction: reset });
      return;
    }
    session?.detach();
    proceed();
  }

  /** A navigation that passed has overtaken the held one, so no answer could lead there any more. */
  dropNavigation() {
    if (this.#pending?.kind === "navigation") this.#finish(this.#pending, false);
  }

  async answer(choice: "save" | "discard" | "cancel") {
    const request = this.#pending;
    if (!request || this.state.current.question?.saving) return;
    if (choice === "cancel") {
      request.cancelAction?.();
      return this.#finish(request, false);
    }
    const { session } = request;
    this.state.set({ question: { presetName: session.presetName, saving: true, error: null } });
    try {
      if (choice === "save") await session.save();
      if (this.#pending !== request) return;
      if (request.kind === "navigation") session.detach();
      await request.continueAction?.(session);
      this.#finish(request, true);
    } catch (failure) {
      if (this.#pending !== request) return;
      const error = errorMessage(failure, "Couldn’t save the preset.");
      this.state.set({ question: { presetName: session.presetName, saving: false, error } });
    }
  }

  async #request(kind: PresetGuardRequest["kind"], continueAction?: ContinueAction) {
    if (this.#criticalRuns > 0) return false;
    const session = this.#getSession?.();
    if (session?.dirty) return this.#ask({ kind, session, continueAction });
    await continueAction?.(session);
    return true;
  }

  async #ask(request: PresetGuardRequest) {
    if (this.#pending?.kind === request.kind) return this.#pending.decision;
    if (this.#pending) {
      request.cancelAction?.();
      return false;
    }
    let decide!: PendingRequest["decide"];
    const decision = new Promise<boolean>((resolve) => {
      decide = resolve;
    });
    this.#pending = { ...request, decision, decide };
    const { presetName } = request.session;
    this.state.set({ question: { presetName, saving: false, error: null } });
    return decision;
  }

  #finish(request: PendingRequest, proceeds: boolean) {
    if (this.#pending !== request) return;
    this.#pending = undefined;
    this.state.set({ question: null });
    request.decide(proceeds);
  }
}
