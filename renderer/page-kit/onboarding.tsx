/*
 * Shares the host's setup status through a context, and keeps the app's children closed until
 * setup is complete. The provider asks for the status on mount and polls while a running phase is
 * reported; start and cancel post an action and take its answer as the new status. All of these go
 * through one load function, which numbers its requests so that only the newest may change the
 * state. The gate reads the result and waits, redirects or opens.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
} from "react";
import { Navigate } from "react-router";
import { type OnboardingStatus, onboardingIsRunning } from "../../shared/onboarding";
import { apiGet, apiPost, describeFailure, isApiError } from "../api/api-client";
import { firstAnswers } from "../api/first-answers";
import { poll, useAnswer } from "../api/polling";
import { AppMark } from "../theme/app-mark";
import { Button } from "../ui/button";
import { FullWindow } from "./plain-views";

const ONBOARDING_POLL_MS = 750;

type OnboardingAction = "start" | "cancel";

interface Onboarding {
  /** Null until the first answer. A failed request leaves the last one standing. */
  status: OnboardingStatus | null;
  error: string | null;
  /** A start or a cancel is on its way. */
  requesting: boolean;
  refresh(): Promise<void>;
  start(): Promise<void>;
  cancel(): Promise<void>;
}

const OnboardingContext = createContext<Onboarding | null>(null);

export function useOnboarding() {
  const value = useContext(OnboardingContext);
  if (!value) throw new Error("Onboarding provider is missing.");
  return value;
}

export function OnboardingProvider({ children }: { children: ReactNode }) {
  const [status, acceptStatus] = useAnswer<OnboardingStatus | null>(
    firstAnswers.onboarding ?? null,
  );
  const [error, setError] = useAnswer<string | null>(null);
  const [requesting, setRequesting, isRequesting] = useAnswer(false);
  const newestRequest = useRef(0);

  const load = useCallback(
    async (action?: OnboardingAction) => {
      // If a poll is request 4 and a start becomes 5, the outcome of 4 is dropped whenever it
      // arrives, error or answer, so that it can't replace newer state.
      const request = ++newestRequest.current;
      try {
        const answer = await (action
          ? apiPost<OnboardingStatus>(`/api/onboarding/${action}`, {})
          : apiGet<OnboardingStatus>("/api/onboarding"));
        if (request !== newestRequest.current) return;
        acceptStatus(answer);
        setError(null);
      } catch (failure) {
        if (request !== newestRequest.current) return;
        setError(
          isApiError(failure) ? describeFailure(failure) : "Could not reach setup. Please retry.",
        );
      }
    },
    [acceptStatus, setError],
  );

  const actions = useMemo(() => {
    async function act(action: OnboardingAction) {
      // Read through the ref and not from the rendered value, so that the actions keep their
      // identity while a request comes and goes.
      if (isRequesting.current) return;
      setRequesting(true);
      await load(action);
      setRequesting(false);
    }
    return { refresh: () => load(), start: () => act("start"), cancel: () => act("cancel") };
  }, [load, isRequesting, setRequesting]);

  useEffect(() => void load(), [load]);

  // Polling pauses during a start or a cancel. A poll would take a newer number than the action,
  // and the action's own answer would then be dropped.
  const follows = status !== null && onboardingIsRunning(status.phase) && !requesting;
  useEffect(() => {
    if (follows) return poll(load, { everyMs: ONBOARDING_POLL_MS });
  }, [follows, load]);

  const value = useMemo(
    () => ({ status, error, requesting, ...actions }),
    [status, error, requesting, actions],
  );
  return <OnboardingContext value={value}>{children}</OnboardingContext>;
}

/** Keeps its children closed until the host says that setup is complete. */
export function OnboardingGate({ children }: { children: ReactNode }) {
  const { status, error, refresh } = useOnboarding();
  // A known status outranks an error, so a failed poll doesn't bring back the waiting view. Until
  // setup is complete the children are replaced by the redirect, so the setup page itself can't be
  // among them.
  if (status) return status.completed ? children : <Navigate to="/onboarding" replace />;
  return (
    <FullWindow>
      <div role="status" className="m-auto flex animate-late flex-col items-center gap-4 p-8">
        <AppMark className="size-10" />
        <p className="text-center">{error ?? "Preparing Tolmira…"}</p>
        {error !== null && <Button onClick={refresh}>Retry</Button>}
      </div>
    </FullWindow>
  );
}
