import { KeyRound } from "lucide-react";
import {
  CLOUD_GENERATION_PROVIDERS,
  type CloudGenerationProvider,
  PROVIDER_NAMES,
} from "../../../shared/cloud-generation";
import { useAppSettings } from "../../page-kit/app-settings";
import { OutsideLink } from "../../ui/outside-link";
import { CredentialForm } from "../cards/credential-form";
import { HuggingFaceSettingsCard } from "../cards/hugging-face-card";
import { OUTSIDE_PAGES, OutsideLinkButton } from "../cards/outside-links";
import { ROW_TINTS, SettingsList, SettingsRow } from "../cards/settings-row";
import { StatusBadge } from "../cards/status-badge";
import { type CredentialRoute, useCredential } from "../cards/use-credential";
import { SettingsSection } from "./settings-section";

export function ApiKeysSection() {
  const { cloudGenerationEnabled } = useAppSettings().settings;
  return (
    <SettingsSection
      id="api-keys"
      description="Manage credentials for external model repositories and services."
    >
      <SettingsList>
        <HuggingFaceSettingsCard />
        {cloudGenerationEnabled &&
          CLOUD_GENERATION_PROVIDERS.map((provider) => (
            <ProviderApiKeyCard key={provider} provider={provider} />
          ))}
      </SettingsList>
    </SettingsSection>
  );
}

const PROVIDERS = {
  stability: {
    route: keyRoute("stability"),
    keysPage: OUTSIDE_PAGES.stabilityKeys,
    pricingPage: null,
    terms:
      "Cloud generation sends your prompt and any source audio to Stability and uses your Stability credits. Only upload audio you have rights to use.",
  },
  gemini: {
    route: keyRoute("gemini"),
    keysPage: OUTSIDE_PAGES.geminiKeys,
    pricingPage: OUTSIDE_PAGES.geminiPricing,
    terms:
      "Generate music with Lyria using your Google AI Studio key. Requests are billed to your Google account. Key validation confirms credentials; paid generation also requires model access, billing, and available quota.",
  },
};

function keyRoute(provider: CloudGenerationProvider): CredentialRoute {
  return {
    path: `/api/settings/${provider}`,
    field: "apiKey",
    failures: {
      load: "Could not load provider configuration.",
      save: "Could not save API key.",
      remove: "Could not remove API key.",
    },
  };
}

function ProviderApiKeyCard({ provider }: { provider: CloudGenerationProvider }) {
  const name = PROVIDER_NAMES[provider];
  const { route, keysPage, pricingPage, terms } = PROVIDERS[provider];
  // The settings say which keys are stored, and the composers go by them.
  const key = useCredential(route, useAppSettings().refreshSettings);
  const configured = key.status?.configured === true;
  const knownState = configured ? "Configured" : "Not configured";

  return (
    <SettingsRow
      icon={KeyRound}
      iconClassName={ROW_TINTS.cloud}
      title={`${name} API Key`}
      badge={
        <StatusBadge on={configured}>
          {key.loading && !key.status ? "Checking" : knownState}
        </StatusBadge>
      }
      description={
        <>
          {terms} Keys are stored securely on this Mac.{" "}
          {pricingPage && <OutsideLink href={pricingPage}>Current pricing</OutsideLink>}
        </>
      }
      control={<OutsideLinkButton href={keysPage}>API keys</OutsideLinkButton>}
    >
      <CredentialForm
        credential={key}
        error={key.error}
        fieldId={`${provider}-api-key`}
        texts={{
          label: "API key",
          placeholder: configured ? "Replace saved API key…" : "Enter API key",
          save: configured ? "Replace key" : "Save key",
          remove: "Delete",
          checking: "Checking secure storage and saved access…",
          noKeychain:
            "Secure storage is unavailable on this machine. Unlock or install the OS keychain before saving an API key.",
          unavailable: `${name} configuration is unavailable.`,
        }}
      />
    </SettingsRow>
  );
}
