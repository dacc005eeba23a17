import { type ReactNode, useRef } from "react";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Input } from "../../ui/input";
import { Notice } from "../../ui/notice";
import { Spinner } from "../../ui/spinner";
import type { Credential } from "./use-credential";

interface CredentialFormProps {
  credential: Credential;
  error: string | null;
  fieldId: string;
  texts: {
    label: string;
    placeholder: string;
    save: string;
    remove: string;
    checking: string;
    noKeychain: string;
    unavailable: string;
  };
  disabled?: boolean;
  /** Beside the buttons. Give an empty one to keep its room. */
  saveHint?: string;
  /** After the buttons. */
  children?: ReactNode;
}

/** The field for a secret, or the reason why there is none. */
export function CredentialForm(props: CredentialFormProps) {
  const { credential, error, texts, disabled } = props;
  const { status, loading, refresh } = credential;

  if (!status && loading) {
    // As high as the field that will take its place.
    return (
      <p role="status" className="help-text flex h-14.5 animate-late items-center gap-2">
        <Spinner />
        {texts.checking}
      </p>
    );
  }
  if (!status) {
    const retry = (
      <Button variant="outline" size="sm" disabled={disabled} onClick={refresh}>
        Retry
      </Button>
    );
    return <Notice action={retry}>{error ?? texts.unavailable}</Notice>;
  }
  return (
    <>
      {status.encryptionAvailable ? (
        <SecretField {...props} />
      ) : (
        <Notice tone="warning">{texts.noKeychain}</Notice>
      )}
      {error && <Notice>{error}</Notice>}
    </>
  );
}

function SecretField(props: CredentialFormProps) {
  const { credential, fieldId, texts, disabled, saveHint, children } = props;
  const { status, draft, setDraft, hasDraft, activity } = credential;
  const field = useRef<HTMLInputElement>(null);
  const locked = disabled || activity !== null;

  // Either button is about to be disabled or removed, and would take the focus with it.
  function run(change: () => Promise<void>) {
    field.current?.focus();
    if (!locked) void change();
  }

  return (
    <form
      className="flex flex-col gap-1.5"
      onSubmit={(event) => {
        event.preventDefault();
        run(credential.save);
      }}
    >
      <label htmlFor={fieldId} className="font-medium text-[0.8125rem]/5">
        {texts.label}
      </label>
      <div className="flex flex-wrap items-center gap-2">
        <Input
          ref={field}
          id={fieldId}
          type="password"
          autoComplete="off"
          spellCheck={false}
          placeholder={texts.placeholder}
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          readOnly={locked}
          aria-disabled={locked || undefined}
          className={cn(
            "flex-1 bg-(color:--credential-input-surface) aria-disabled:animate-dim",
            saveHint === undefined ? "basis-52" : "basis-full",
          )}
        />
        <Button type="submit" disabled={locked || !hasDraft} busy={activity === "save"}>
          {texts.save}
        </Button>
        {status?.configured && (
          <Button variant="outline" disabled={locked} onClick={() => run(credential.remove)}>
            {texts.remove}
          </Button>
        )}
        {children}
        {saveHint !== undefined && (
          <p role="status" className="flex-1 basis-32 text-muted-foreground text-xs">
            {saveHint}
          </p>
        )}
      </div>
    </form>
  );
}
