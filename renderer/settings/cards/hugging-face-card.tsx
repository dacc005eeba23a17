import { ChevronRight, Smile } from "lucide-react";
import type { HuggingFaceStatus } from "../../../shared/models";
import { Button } from "../../ui/button";
import { OutsideLink } from "../../ui/outside-link";
import { CredentialForm } from "./credential-form";
import { OUTSIDE_PAGES, OutsideLinkButton } from "./outside-links";
import { SettingsRow } from "./settings-row";
import { StatusBadge } from "./status-badge";
import { type Credential, type CredentialRoute, useCredential } from "./use-credential";

const TOKEN_ROUTE: CredentialRoute = {
  path: "/api/models/huggingface",
  field: "token",
  failures: {
    load: "Could not load Hugging Face configuration.",
    save: "Could not save token.",
    remove: "Could not remove token.",
  },
};

/** The host checks a saved token at every request, so `refresh` is also the token check. */
export function useHuggingFaceToken() {
  return useCredential<HuggingFaceStatus>(TOKEN_ROUTE);
}

export function HuggingFaceSettingsCard() {
  return <HuggingFaceTokenCard token={useHuggingFaceToken()} />;
}

interface HuggingFaceTokenCardProps {
  token: Credential<HuggingFaceStatus>;
  /** Without the instructions and the token check. */
  compact?: boolean;
  saveHint?: string;
  disabled?: boolean;
}

export function HuggingFaceTokenCard(props: HuggingFaceTokenCardProps) {
  const { token, compact = false, saveHint, disabled } = props;
  const { status, loading, busy, hasDraft } = token;
  const configured = status?.configured === true;
  return (
    <SettingsRow
      icon={Smile}
      iconClassName="bg-warning/12 text-warning"
      title="Hugging Face"
      badge={<StatusBadge on={configured}>{accountLabel(token)}</StatusBadge>}
      description="Save a token for model downloads that require authentication. Public packages can be downloaded without one. Tolmira encrypts your saved token on this Mac."
      control={
        <OutsideLinkButton href={OUTSIDE_PAGES.huggingFaceTokens}>Token settings</OutsideLinkButton>
      }
    >
      {!compact && <InstructionsDisclosure />}
      <CredentialForm
        credential={token}
        error={token.error ?? status?.error ?? null}
        fieldId="hugging-face-token"
        disabled={disabled}
        saveHint={saveHint}
        texts={{
          label: "Access token",
          placeholder: configured ? "Replace saved token…" : "hf_… fine-grained read token",
          save: configured ? "Update token" : "Save token",
          remove: "Remove",
          checking: "Checking secure storage and saved token…",
          noKeychain:
            "Secure storage is unavailable on this machine. Unlock or install the OS keychain before saving a token.",
          unavailable: "Hugging Face configuration is unavailable.",
        }}
      >
        {configured && !compact && (
          <Button
            variant="outline"
            disabled={disabled || busy || hasDraft}
            busy={loading}
            onClick={token.refresh}
          >
            {loading ? "Checking token…" : "Check token"}
          </Button>
        )}
      </CredentialForm>
    </SettingsRow>
  );
}

export function HuggingFaceTokenInstructions() {
  return (
    <ol className="help-text flex max-w-2xl list-decimal flex-col gap-1.5 pl-5 marker:tabular-nums">
      <li>
        <OutsideLink href={OUTSIDE_PAGES.huggingFaceSignUp}>
          Create a Hugging Face account
        </OutsideLink>{" "}
        or sign in to your existing account.
      </li>
      <li>
        Open Token settings, choose <strong className="font-semibold">New token</strong>, and name
        it Tolmira. Choose fine-grained access and grant read permission for the repositories you
        plan to download. Write permissions are unnecessary.
      </li>
      <li>
        Paste your token into Access token and choose Save token. Tolmira checks the account and
        stores the token securely. Your saved token is reused automatically for downloads.
      </li>
    </ol>
  );
}

function InstructionsDisclosure() {
  return (
    <details className="group">
      <summary className="flex w-fit select-none items-center gap-1 rounded-sm font-medium text-[0.8125rem]/5 group-open:mb-2">
        How to connect your account
        <ChevronRight className="size-3.5 text-muted-foreground transition-transform group-open:rotate-90" />
      </summary>
      <HuggingFaceTokenInstructions />
    </details>
  );
}

function accountLabel({ status, loading }: Credential<HuggingFaceStatus>) {
  if (loading && !status) return "Checking";
  return status?.configured ? (status.identity?.name ?? "Saved token") : "Not connected";
}
