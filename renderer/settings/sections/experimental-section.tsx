import { Cloud, Piano, Route } from "lucide-react";
import { CLOUD_GENERATION_PROVIDERS, PROVIDER_NAMES } from "../../../shared/cloud-generation";
import { isOneOf } from "../../../shared/guards";
import { useAppSettings } from "../../page-kit/app-settings";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/select";
import {
  CLOUD_SWITCH_CLASSES,
  ROW_TINTS,
  SettingsList,
  SettingsRow,
  SettingsSwitchCard,
} from "../cards/settings-row";
import type { SettingsChanges } from "../use-settings-changes";
import { SettingsSection } from "./settings-section";

const SAVE_FAILURE = "Could not save experimental features.";

export function ExperimentalSection({ changes }: { changes: SettingsChanges }) {
  const { settings } = useAppSettings();
  const { instrumentsEnabled, cloudGenerationEnabled } = settings;
  const hasBothKeys = settings.stabilityConfigured && settings.geminiConfigured;
  return (
    <SettingsSection
      id="experimental"
      description="Preview in-development Tolmira capabilities before they become generally available."
    >
      <SettingsList>
        <SettingsSwitchCard
          icon={Piano}
          iconClassName={ROW_TINTS.instruments}
          enabledClassName="data-[state=checked]:bg-(color:--settings-instruments-switch-background)"
          title="Instruments"
          description="Show Instruments in navigation and its model packages on Models."
          ariaLabel="Enable Instruments"
          enabled={instrumentsEnabled}
          disabled={changes.locked}
          onToggle={() => changes.save({ instrumentsEnabled: !instrumentsEnabled }, SAVE_FAILURE)}
        />
        <SettingsSwitchCard
          icon={Cloud}
          iconClassName={ROW_TINTS.cloud}
          enabledClassName={CLOUD_SWITCH_CLASSES}
          title="Cloud generation"
          description="Configure Stability and Google API keys for cloud audio generation."
          ariaLabel="Enable Cloud generation"
          enabled={cloudGenerationEnabled}
          disabled={changes.locked}
          onToggle={() =>
            changes.save({ cloudGenerationEnabled: !cloudGenerationEnabled }, SAVE_FAILURE)
          }
        />
        {cloudGenerationEnabled && hasBothKeys && <DefaultProviderRow changes={changes} />}
      </SettingsList>
    </SettingsSection>
  );
}

function DefaultProviderRow({ changes }: { changes: SettingsChanges }) {
  const { settings } = useAppSettings();

  async function choose(provider: string) {
    if (changes.locked || !isOneOf(provider, CLOUD_GENERATION_PROVIDERS)) return;
    await changes.save(
      { defaultCloudGenerationProvider: provider },
      "Could not save default provider.",
      { hostWordsOnly: true },
    );
  }

  return (
    <SettingsRow
      icon={Route}
      iconClassName={ROW_TINTS.cloud}
      title="Default cloud provider"
      description="Used when no compatible local model is available."
      control={
        <Select value={settings.defaultCloudGenerationProvider} onValueChange={choose}>
          <SelectTrigger
            aria-label="Default cloud provider"
            aria-disabled={changes.locked}
            className="w-32 aria-disabled:animate-dim"
          >
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            {CLOUD_GENERATION_PROVIDERS.map((provider) => (
              <SelectItem key={provider} value={provider}>
                {PROVIDER_NAMES[provider]}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      }
    />
  );
}
