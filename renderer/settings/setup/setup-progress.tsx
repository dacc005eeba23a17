/*
 * Shows a running setup: a bar, the model at hand, a line on the current activity and a button to
 * cancel. The figures and words are derived from the `status` passed in, while the error and the
 * actions come from `useOnboarding`. `progressLabel` also words the page's heading, and in the
 * phase "downloading" the line under the bar gives amounts instead of repeating it.
 */
import type { OnboardingStatus } from "../../../shared/onboarding";
import { useOnboarding } from "../../page-kit/onboarding";
import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { formatBytes } from "../../ui/format-bytes";
import { Notice } from "../../ui/notice";
import { Progress } from "../../ui/progress";
import { StepFooter } from "./step-footer";

export function SetupProgress({ status }: { status: OnboardingStatus }) {
  const { error, requesting, refresh, cancel } = useOnboarding();
  // A total of 0 gives 0 % instead of a division by zero. Otherwise the share is rounded down and
  // capped: 512 of 1024 bytes give 50, and 1024 of 1024 give 99.
  const { phase, completedBytes, totalBytes, plan, currentModelId } = status;
  // The last percent is the check of what has arrived.
  const percent =
    totalBytes > 0 ? Math.min(99, Math.floor((completedBytes / totalBytes) * 100)) : 0;
  return (
    <>
      <div className={cn("surface flex flex-col gap-4 p-6 tabular-nums", THEME_AREA_CLASSES.songs)}>
        <Progress aria-label="Setup progress" value={percent} className="h-2.5" />
        <div className="grid grid-cols-[1fr_auto] gap-x-6 gap-y-0.5 *:min-h-5">
          <p className="font-medium">
            {phase === "downloading"
              ? `${percent}% · ${formatBytes(completedBytes)} / ${formatBytes(totalBytes)} prepared`
              : progressLabel(status)}
          </p>
          <p className="help-text col-start-1">
            {plan.models.find(({ id }) => id === currentModelId)?.name}
          </p>
          <p className="help-text">{activityLine(status)}</p>
        </div>
      </div>
      {error !== null && (
        <Notice
          action={
            <Button variant="link" onClick={refresh}>
              Retry status
            </Button>
          }
        >
          {error}
        </Notice>
      )}
      {/* Never where the main button was: a double click there would cancel what it started. */}
      <StepFooter>
        <Button
          variant="outline"
          size="lg"
          busy={requesting || phase === "cancelling"}
          onClick={cancel}
        >
          Cancel setup
        </Button>
      </StepFooter>
    </>
  );
}

/**
 * The phase is looked at before the download's activity, so a cancel shows even while `download`
 * still says "connecting". "verifying" occurs in both with different meanings: as a phase it is
 * the installation, as an activity the model files. A null `download` falls through to the last
 * line.
 */
export function progressLabel({ phase, download }: OnboardingStatus) {
  if (phase === "verifying") return "Checking your installation…";
  if (phase === "preparing") return "Checking setup…";
  if (phase === "cancelling") return "Cancelling setup…";
  if (download?.activity === "verifying") return "Verifying model files…";
  if (download?.activity === "finalizing") return "Finishing model installation…";
  if (download?.activity === "connecting") return "Connecting to Hugging Face…";
  return "Downloading models…";
}

function activityLine({ download }: OnboardingStatus) {
  if (download?.activity === "verifying") return "Checking file integrity before installation.";
  // With null the paragraph is empty, but its minimum height keeps the card from changing size.
  // Past this line `download` is known to be there, so its speed can be read.
  if (download?.activity !== "downloading") return null;
  return `Download speed · ${formatBytes(download.bytesPerSecond)}/s`;
}
