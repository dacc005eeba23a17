import { CirclePlay, RefreshCw, Scale } from "lucide-react";
import { useState } from "react";
import { errorMessage } from "../../../shared/errors";
import { NO_UPDATE_FEED } from "../../../shared/updates";
import { useAppSettings } from "../../page-kit/app-settings";
import { useAppUpdates } from "../../page-kit/app-updates";
import { Button } from "../../ui/button";
import { AnonymousUsageCard, SystemNotificationsCard } from "../cards/privacy-cards";
import { SettingsList, SettingsRow, SettingsSwitchCard } from "../cards/settings-row";
import type { SettingsChanges } from "../use-settings-changes";
import { SettingsSection } from "./settings-section";

export function GeneralSection({ changes }: { changes: SettingsChanges }) {
  const autoplay = useAppSettings().settings.autoplayCompletedGenerations;
  return (
    <SettingsSection
      id="general"
      description="Manage updates, playback, notifications, and privacy preferences."
    >
      <SettingsList>
        <AppUpdatesSettingsCard />
        <SettingsSwitchCard
          icon={CirclePlay}
          title="Autoplay generations"
          description="Play a new Song, Sample, Sound FX, or Tone variation as soon as it finishes."
          ariaLabel="Autoplay completed generations"
          enabled={autoplay}
          disabled={changes.locked}
          onToggle={() =>
            changes.save(
              { autoplayCompletedGenerations: !autoplay },
              "Could not save playback preferences.",
            )
          }
        />
        <SystemNotificationsCard disabled={changes.locked} onBusyChange={changes.setSaving} />
        <AnonymousUsageCard
          disabled={changes.locked}
          onSaveStateChange={(state) => changes.setSaving(state === "saving")}
        />
        <LicensesRow onError={changes.setPageError} />
      </SettingsList>
    </SettingsSection>
  );
}

function AppUpdatesSettingsCard() {
  const { state, open } = useAppUpdates();
  const version = state ? `Version ${state.currentVersion}. ` : "";
  return (
    <SettingsRow
      icon={RefreshCw}
      title="App updates"
      description={
        version +
        (state?.noFeed
          ? NO_UPDATE_FEED
          : "Automatic checks, with downloads and restarts on your terms.")
      }
      control={
        <Button variant="outline" size="sm" onClick={() => open(true)}>
          Check for updates
        </Button>
      }
    />
  );
}

function LicensesRow({ onError }: { onError(message: string | null): void }) {
  const [opening, setOpening] = useState(false);

  async function openLicenses() {
    setOpening(true);
    onError(null);
    try {
      const open = window.electronAPI?.openLicenseNotices;
      if (!open) throw new Error("Open-source notices are unavailable.");
      await open();
    } catch (error) {
      onError(errorMessage(error, "Could not open the open-source notices."));
    }
    setOpening(false);
  }

  return (
    <SettingsRow
      icon={Scale}
      title="Open-source licenses"
      description="Read attribution and license notices inside Tolmira."
      control={
        <Button variant="outline" size="sm" busy={opening} onClick={openLicenses}>
          View licenses
        </Button>
      }
    />
  );
}
