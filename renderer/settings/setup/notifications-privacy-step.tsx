/*
 * Draws the setup step for system notifications and anonymous usage. Each card reports its saving
 * through a callback, and the two reports together lock both cards and the footer while a save
 * runs.
 */
import { useState } from "react";
import { Button } from "../../ui/button";
import {
  AnonymousUsageCard,
  type SaveState,
  SystemNotificationsCard,
} from "../cards/privacy-cards";
import { SettingsList } from "../cards/settings-row";
import { StepButton, StepFooter } from "./step-footer";

interface NotificationsPrivacyStepProps {
  blocked: boolean;
  onBack(): void;
  onContinue(): void;
}

export function NotificationsPrivacyStep(props: NotificationsPrivacyStepProps) {
  const { blocked, onBack, onContinue } = props;
  // This is only busy or not, so a failure here can't hold up the step. The usage card reports a
  // whole state, because "failed" has to keep Continue locked after the saving has ended.
  const [savingNotifications, setSavingNotifications] = useState(false);
  const [usageSave, setUsageSave] = useState<SaveState>("idle");
  // "failed" doesn't count as busy, so the usage switch stays usable for another try.
  const busy = savingNotifications || usageSave === "saving";
  return (
    <>
      <SettingsList>
        <SystemNotificationsCard disabled={blocked || busy} onBusyChange={setSavingNotifications} />
        <AnonymousUsageCard disabled={blocked || busy} onSaveStateChange={setUsageSave} />
      </SettingsList>
      <StepFooter>
        <Button variant="outline" size="lg" disabled={busy} onClick={onBack}>
          Back
        </Button>
        {/* Nobody goes on believing that they have opted out when that wasn't saved. */}
        <StepButton disabled={blocked || busy || usageSave === "failed"} onClick={onContinue}>
          Continue
        </StepButton>
      </StepFooter>
    </>
  );
}
