/*
 * Draws the setup step where a Hugging Face token can be saved and the model licenses can be read,
 * and from which setup is started. One `useHuggingFaceToken` value is shared between the card that
 * edits the token and the footer buttons, which wait for it. The plan in `status` picks the
 * license link and helps to word the start button. Starting itself is left to `onStart`.
 */
import type { OnboardingPlan, OnboardingStatus } from "../../../shared/onboarding";
import { QWEN_4B_MODEL_ID } from "../../../shared/prompt-assist-model";
import { Button } from "../../ui/button";
import { OutsideLink } from "../../ui/outside-link";
import {
  HuggingFaceTokenCard,
  HuggingFaceTokenInstructions,
  useHuggingFaceToken,
} from "../cards/hugging-face-card";
import { OUTSIDE_PAGES } from "../cards/outside-links";
import { SettingsList } from "../cards/settings-row";
import { StepButton, StepFooter } from "./step-footer";

interface ModelAccessStepProps {
  status: OnboardingStatus;
  /**
   * On its own this holds back the start button alone. Back and the token card look at
   * `requesting` instead, so a token can still be entered while setup can't start.
   */
  blocked: boolean;
  requesting: boolean;
  onBack(): void;
  onStart(): unknown;
}

export function ModelAccessStep(props: ModelAccessStepProps) {
  const { status, blocked, requesting, onBack, onStart } = props;
  const token = useHuggingFaceToken();
  // No token is required, so a missing one doesn't count here. A typed one that isn't saved does:
  // setup would otherwise start without the token that the user can see in the field.
  const canStart = !blocked && !token.busy && !token.hasDraft;
  return (
    <>
      <div className="grid items-start gap-8 md:grid-cols-2">
        <SettingsList>
          <HuggingFaceTokenCard
            token={token}
            compact
            disabled={requesting}
            saveHint={token.hasDraft ? "Save your token before continuing." : ""}
          />
        </SettingsList>
        <div className="flex flex-col gap-4">
          <section className="flex flex-col gap-2">
            <h2 className="font-medium">How to connect your account</h2>
            <HuggingFaceTokenInstructions />
          </section>
          <ModelLicenses plan={status.plan} />
        </div>
      </div>
      <StepFooter>
        <Button variant="outline" size="lg" disabled={requesting || token.busy} onClick={onBack}>
          Back
        </Button>
        <StepButton disabled={!canStart} busy={requesting} onClick={onStart}>
          {startLabel(status)}
        </StepButton>
      </StepFooter>
    </>
  );
}

/**
 * After a failure or a cancel the label is "Retry setup", whatever is left to download. In other
 * phases a plan with 1024 bytes gives "Download and continue", and one with 0 gives "Continue".
 */
function startLabel({ phase, plan }: OnboardingStatus) {
  if (phase === "failed" || phase === "cancelled") return "Retry setup";
  return plan.downloadBytes > 0 ? "Download and continue" : "Continue";
}

function ModelLicenses({ plan }: { plan: OnboardingPlan }) {
  // One model with this id is enough to link the large model's license. A plan without it, an
  // empty one included, links the small model's.
  const qwenLicense = plan.models.some(({ id }) => id === QWEN_4B_MODEL_ID)
    ? OUTSIDE_PAGES.largeQwenLicense
    : OUTSIDE_PAGES.smallQwenLicense;
  return (
    <section className="flex flex-col gap-2">
      <h2 className="font-medium">Model licenses</h2>
      <p className="help-text">
        Review the terms for the{" "}
        <OutsideLink href={OUTSIDE_PAGES.stableAudioPackage}>
          Stable Audio optimized package
        </OutsideLink>
        , including Stability and Gemma licensing. Complete any applicable commercial registration
        or licensing directly with{" "}
        <OutsideLink href={OUTSIDE_PAGES.stabilityLicense}>Stability AI</OutsideLink>. Tolmira does
        not submit license acceptance or registration on your behalf.
      </p>
      <p className="help-text">
        The prompt assistant uses the{" "}
        <OutsideLink href={qwenLicense}>Qwen Apache 2.0 license</OutsideLink>.
      </p>
    </section>
  );
}
