import { Bell, ChartNoAxesColumn } from "lucide-react";
import { useState } from "react";
import { errorMessage } from "../../../shared/errors";
import type { SettingsPatch, SettingsView } from "../../../shared/settings";
import { apiPost } from "../../api/api-client";
import { useAppSettings } from "../../page-kit/app-settings";
import { Notice } from "../../ui/notice";
import { ROW_TINTS, SettingsSwitchCard } from "./settings-row";

export function SystemNotificationsCard({
  disabled,
  onBusyChange,
}: {
  disabled: boolean;
  onBusyChange(busy: boolean): void;
}) {
  const { settings, loading, loadError, updateSettings } = useAppSettings();
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const enabled = settings.notificationsEnabled;
  const systemMustAllow = !settings.ownNotifications;

  async function toggle() {
    setSaving(true);
    onBusyChange(true);
    setError(null);
    await enableSystemNotifications(!enabled, updateSettings).catch((failure) =>
      setError(errorMessage(failure, "Could not save notification preferences.")),
    );
    setSaving(false);
    onBusyChange(false);
  }

  return (
    <SettingsSwitchCard
      icon={Bell}
      iconClassName={ROW_TINTS.notifications}
      title="System notifications"
      description={`Show ${systemMustAllow ? "macOS " : ""}notifications only while Tolmira is in the background.`}
      ariaLabel="Enable system notifications"
      enabled={enabled}
      disabled={disabled || loading || loadError !== null || saving}
      onToggle={toggle}
    >
      {systemMustAllow && (
        <p className="help-text -mt-3 max-w-2xl">
          {enabled
            ? "macOS permission is also required. Turn on Allow notifications in Tolmira’s macOS notification settings."
            : "Turning this on opens macOS notification settings for Tolmira. Turn on Allow notifications, then return here."}
        </p>
      )}
      {error && <Notice>{error}</Notice>}
    </SettingsSwitchCard>
  );
}

export type SaveState = "idle" | "saving" | "failed";

export function AnonymousUsageCard({
  disabled,
  onSaveStateChange,
}: {
  disabled: boolean;
  onSaveStateChange(state: SaveState): void;
}) {
  const { settings, loading, loadError, updateSettings } = useAppSettings();
  const [saveState, setSaveState] = useState<SaveState>("idle");

  function report(state: SaveState) {
    setSaveState(state);
    onSaveStateChange(state);
  }

  function toggle() {
    report("saving");
    updateSettings({ analyticsEnabled: !settings.analyticsEnabled }).then(
      () => report("idle"),
      () => report("failed"),
    );
  }

  return (
    <SettingsSwitchCard
      icon={ChartNoAxesColumn}
      title="Share anonymous usage"
      description="Send anonymous counts of app opens, completed setups, and audio generations to PostHog. Your prompts and generated audio are never included."
      ariaLabel="Share anonymous usage"
      enabled={settings.analyticsEnabled}
      disabled={disabled || loading || loadError !== null || saveState === "saving"}
      onToggle={toggle}
    >
      {settings.noUsageService && (
        <p className="help-text -mt-3 max-w-2xl">
          This build has no address to send them to, so none are sent.
        </p>
      )}
      {saveState === "failed" && (
        <Notice>Couldn’t save your choice. Use the switch to try again.</Notice>
      )}
    </SettingsSwitchCard>
  );
}

/** Where the system must allow them too, switching them on also opens its settings. */
async function enableSystemNotifications(
  enabled: boolean,
  updateSettings: (patch: SettingsPatch) => Promise<SettingsView>,
) {
  const { ownNotifications } = await updateSettings({ notificationsEnabled: enabled });
  if (!enabled || ownNotifications) return;
  await apiPost("/api/notifications/settings", {}).catch((cause) => {
    throw new Error(
      "Notifications are enabled in Tolmira, but macOS settings could not be opened. Go to System Settings > Notifications and allow notifications for Tolmira.",
      { cause },
    );
  });
}
