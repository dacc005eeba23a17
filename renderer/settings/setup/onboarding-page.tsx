/*
 * Runs first-time setup in one window, which shows a wait for the status, one of three steps, or
 * the progress of a running setup. The status from `useOnboarding` decides between these, and once
 * it says `completed` the page redirects. Which step is shown is local state, set by the steps'
 * callbacks, so it outlasts a run that fails or is cancelled. `Step` gathers from the setup and
 * the app settings what blocks going on, and shows what went wrong above the step.
 */
import { useEffect, useRef, useState } from "react";
import { Navigate } from "react-router";
import { type OnboardingStatus, onboardingIsRunning } from "../../../shared/onboarding";
import { useAppSettings } from "../../page-kit/app-settings";
import { requestMainWindowClose, useMenuActions } from "../../page-kit/menu-actions";
import { useOnboarding } from "../../page-kit/onboarding";
import { FullWindow } from "../../page-kit/plain-views";
import { AppMark } from "../../theme/app-mark";
import { Button } from "../../ui/button";
import { Notice } from "../../ui/notice";
import { StorageMoveDialog } from "../storage-move-dialog";
import { ModelAccessStep } from "./model-access-step";
import { NotificationsPrivacyStep } from "./notifications-privacy-step";
import { progressLabel, SetupProgress } from "./setup-progress";
import { StepMeter } from "./step-meter";
import { StorageStep } from "./storage-step";

type OnboardingStep = keyof typeof STEPS;

const STEPS = {
  storage: {
    number: 1,
    heading: "Set up Tolmira",
    intro:
      "Choose where to keep your models and audio. We’ll download the models suited to your Mac.",
  },
  notifications: {
    number: 2,
    heading: "Notifications and privacy",
    intro: "You can change either choice later in Settings → General.",
  },
  access: {
    number: 3,
    heading: "Model access",
    intro:
      "Review the model licenses and optionally add a Hugging Face token. Your saved token will be reused for downloads.",
  },
};
/**
 * The download has no entry in `STEPS`, as no button chooses it: it shows while the status says
 * that setup is running. The number is also the total in "2 of 4", and `StepMeter` draws as many
 * waveforms, so a further step means a change in each.
 */
const DOWNLOAD_STEP_NUMBER = 4;

export function OnboardingPage() {
  const { status } = useOnboarding();
  const { storageOperation } = useAppSettings();
  const [chosenStep, setChosenStep] = useState<OnboardingStep>();
  useMenuActions({ onClose: requestMainWindowClose });

  // A chosen step wins over the status. Until there is one, `needsAccess` opens the access step,
  // and a missing status gives the storage step, whose heading then stands above the waiting text.
  const step = chosenStep ?? (status?.needsAccess ? "access" : "storage");
  const running = status !== null && onboardingIsRunning(status.phase);
  const number = running ? DOWNLOAD_STEP_NUMBER : STEPS[step].number;
  // Null without a status, which keeps the hook from taking the focus before there is a step to
  // read.
  const body = useFocusOnNewStep(status && number);

  useEffect(() => {
    if (status?.testProfile) document.title = "Tolmira · Onboarding Test";
  }, [status?.testProfile]);

  // This comes after the hooks, since React needs the same ones called at each render. `replace`
  // takes the setup page out of the history, so that going back doesn't lead to it.
  if (status?.completed) return <Navigate to={firstPage(status)} replace />;
  return (
    <FullWindow>
      <div
        inert={storageOperation !== null}
        className="mx-auto flex w-full max-w-230 flex-col gap-6 px-8 pt-[max(2.5rem,50dvh-21rem)] pb-6"
      >
        <header className="flex flex-col gap-5">
          <div className="flex flex-wrap items-center justify-between gap-x-8 gap-y-3">
            <p className="eyebrow flex items-center gap-2.5 text-muted-foreground tabular-nums">
              <AppMark className="size-7" />
              {status?.testProfile ? "Tolmira · Test setup" : "Tolmira · Setup"}
              {status && ` · ${number} of ${DOWNLOAD_STEP_NUMBER}`}
            </p>
            <StepMeter reached={status ? number : 0} />
          </div>
          {/* As high without an intro, so that the buttons stay where they are. */}
          <div className="flex min-h-15.5 flex-col gap-1.5">
            <h1 aria-live="polite" className="page-title">
              {running ? progressLabel(status) : STEPS[step].heading}
            </h1>
            {status && !running && <p className="text-muted-foreground">{STEPS[step].intro}</p>}
          </div>
        </header>
        <div
          ref={body}
          tabIndex={-1}
          className="flex min-h-[min(30rem,100dvh-12.5rem)] flex-col gap-6 outline-none"
        >
          {status && <h2 className="sr-only">Step {number}</h2>}
          {!status && <AwaitingStatus />}
          {running && <SetupProgress status={status} />}
          {status && !running && <Step step={step} status={status} onChoose={setChosenStep} />}
        </div>
      </div>
      <StorageMoveDialog />
    </FullWindow>
  );
}

/**
 * With the phase "complete" this is the plan's destination, such as "/samples". A setup that is
 * completed but in another phase leads to "/".
 */
function firstPage({ phase, plan }: OnboardingStatus) {
  return phase === "complete" ? plan.destination : "/";
}

/** The button that led to a step is gone with the step before it. */
function useFocusOnNewStep(number: number | null) {
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // An open dialog keeps its focus. The selector matches the end of the role, so it finds both
    // "dialog" and "alertdialog".
    if (number !== null && !document.activeElement?.closest("[role$=dialog]")) {
      body.current?.focus({ preventScroll: true });
    }
    // Outside of the test above, so the window goes to its top under a dialog too. `preventScroll`
    // leaves the scrolling to this line.
    body.current?.closest("main")?.scrollTo({ top: 0 });
  }, [number]);
  return body;
}

/**
 * Stands in the body while there is no status. A failed request puts its error in place of the
 * waiting text and adds the button, and the heading stays as it is.
 */
function AwaitingStatus() {
  const { error, refresh } = useOnboarding();
  return (
    <div role="status" className="flex flex-col items-start gap-4">
      <p className="text-muted-foreground">{error ?? "Checking your Mac…"}</p>
      {error !== null && <Button onClick={refresh}>Retry</Button>}
    </div>
  );
}

function Step({
  step,
  status,
  onChoose,
}: {
  step: OnboardingStep;
  status: OnboardingStatus;
  onChoose(step: OnboardingStep): void;
}) {
  const { error, requesting, refresh, start } = useOnboarding();
  const { loading, loadError, storageOperation, refreshSettings } = useAppSettings();
  // An `error` from `useOnboarding` isn't among these: it shows in the notice, but doesn't by
  // itself keep anyone from going on.
  const blocked =
    loading ||
    requesting ||
    storageOperation !== null ||
    loadError !== null ||
    !status.plan.supported;
  // The first that is set is shown, so a plan's reason such as "Too old." hides the others. Retry
  // looks at the last two alone: a reason or a failed setup brings no such button by itself.
  const trouble = status.plan.reason ?? status.error ?? error ?? loadError;
  // Both are asked again, whichever of them failed. `allSettled` doesn't reject, so a second
  // failure leaves no unhandled rejection behind the click.
  const retry = (error ?? loadError) !== null && (
    <Button variant="link" onClick={() => Promise.allSettled([refresh(), refreshSettings()])}>
      Retry
    </Button>
  );

  return (
    <>
      {trouble && <Notice action={retry}>{trouble}</Notice>}
      {step === "storage" && (
        <StorageStep
          plan={status.plan}
          blocked={blocked}
          onContinue={() => onChoose("notifications")}
        />
      )}
      {step === "notifications" && (
        <NotificationsPrivacyStep
          blocked={blocked}
          onBack={() => onChoose("storage")}
          onContinue={() => onChoose("access")}
        />
      )}
      {step === "access" && (
        <ModelAccessStep
          status={status}
          blocked={blocked}
          requesting={requesting}
          onBack={() => onChoose("notifications")}
          onStart={() => {
            // Someone brought here by `needsAccess` hasn't chosen a step yet. Without this line, a
            // run that is then cancelled with `needsAccess` no longer set would bring them back to
            // the storage step.
            onChoose("access");
            return start();
          }}
        />
      )}
    </>
  );
}
