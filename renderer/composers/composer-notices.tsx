import type { ComponentProps } from "react";
import { Link } from "react-router";
import { STABILITY_MODEL_ID } from "../../shared/cloud-generation";
import { diskSpaceWarningText, useDiskSpace } from "../page-kit/disk-space";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";
import { Notice } from "../ui/notice";
import type { PromptedKind } from "./drafts";
import type { Composer, RecipeForm } from "./use-composer";

export const MODELS_LINK = (
  <Link to="/models" className="text-link">
    Models
  </Link>
);

export const SETTINGS_LINK = (
  <Link to="/settings" className="text-link">
    Settings
  </Link>
);

/** Brings the page's colour along, so that it can be read on a hero and over scrolling rows. */
export function ComposerNotice({ className, ...props }: ComponentProps<typeof Notice>) {
  return (
    <div className={cn("rounded-lg bg-background", className)}>
      <Notice className="py-2 text-xs/5" {...props} />
    </div>
  );
}

export function ModelsFailureNotice<K extends PromptedKind>({
  form,
  className,
}: {
  form: RecipeForm<K>;
  className?: string;
}) {
  if (form.models !== "failed") return null;
  return (
    <ComposerNotice className={className}>
      Couldn't load installed models.{" "}
      <Button variant="link" size="sm" disabled={form.busy} onClick={form.reloadModels}>
        Try again
      </Button>
    </ComposerNotice>
  );
}

/** What stands between the user and the Generate button. */
export function GenerationWarnings<K extends PromptedKind>({
  composer: { form, hasModel },
}: {
  composer: Composer<K>;
}) {
  const lacksKey =
    form.models === "ready" && form.recipe.modelId === STABILITY_MODEL_ID && !hasModel;
  return (
    <>
      {lacksKey && <StabilityKeyNotice />}
      <DiskSpaceNotice />
    </>
  );
}

export function StabilityKeyNotice() {
  return (
    <ComposerNotice tone="warning">
      Configure a Stability API key in {SETTINGS_LINK} before generating.
    </ComposerNotice>
  );
}

export function DiskSpaceNotice() {
  const warning = diskSpaceWarningText(useDiskSpace().status);
  return warning && <ComposerNotice tone="warning">{warning}</ComposerNotice>;
}

/** Always there: a live region that arrives together with its text is not read out. */
export function StatusLine({
  message,
  className = "mt-2",
}: {
  message: string | null;
  className?: string;
}) {
  return (
    <div role="status" aria-live="polite">
      {message && (
        <ComposerNotice role="none" className={className}>
          {message}
        </ComposerNotice>
      )}
    </div>
  );
}
