import { Check, ImagePlus, Sparkles, X } from "lucide-react";
import { useRef, useState } from "react";
import type { FileSelection } from "../../../shared/bridge";
import { errorText } from "../../api/api-client";
import { useAppSettings } from "../../page-kit/app-settings";
import { Button } from "../../ui/button";
import { IconTile } from "../../ui/icon-tile";

/** What is to become of the cover. */
export type CoverChoice =
  { kind: "unchanged" | "removed" | "generated" } | ({ kind: "chosen" } & FileSelection);

export const UNCHANGED_COVER: CoverChoice = { kind: "unchanged" };

interface CoverFieldProps {
  choice: CoverChoice;
  /** The Project has an image now. */
  hasCover: boolean;
  offersGeneration: boolean;
  disabled: boolean;
  onChange(choice: CoverChoice): void;
  onError(message: string | null): void;
}

export function CoverField(props: CoverFieldProps) {
  const { choice, hasCover, offersGeneration, disabled, onChange, onError } = props;
  const [selecting, setSelecting] = useState(false);
  const chooseButton = useRef<HTMLButtonElement>(null);
  const keepsCover = hasCover && choice.kind === "unchanged";

  async function chooseImage() {
    const select = window.electronAPI?.selectProjectImage;
    if (!select) return onError("Project image selection is unavailable.");
    setSelecting(true);
    onError(null);
    try {
      const selection = await select();
      if (selection) onChange({ kind: "chosen", ...selection });
    } catch (error) {
      onError(errorText(error, "Couldn’t select the Project image."));
    } finally {
      setSelecting(false);
    }
  }

  /** For the small buttons, each of which leaves when it is pressed. */
  const changeTo = (next: CoverChoice) => () => {
    onChange(next);
    chooseButton.current?.focus();
  };
  const removeButton = (label: string, next: CoverChoice) => (
    <Button variant="ghost" size="icon-sm" aria-label={label} onClick={changeTo(next)}>
      <X />
    </Button>
  );

  return (
    <fieldset disabled={disabled} className="flex min-w-0 flex-col gap-2">
      <legend className="mb-1.5 font-medium text-[0.8125rem]">Cover image</legend>
      <div className="flex items-center gap-1.5 rounded-lg border border-foreground/20 border-dashed p-2 pr-3">
        <IconTile>
          <ImagePlus />
        </IconTile>
        <p aria-live="polite" className="mr-auto ml-1.5 truncate text-[0.8125rem]">
          {coverStatus(choice, hasCover)}
        </p>
        {choice.kind === "chosen" && removeButton("Remove selected image", UNCHANGED_COVER)}
        {keepsCover && removeButton("Remove current cover image", { kind: "removed" })}
        {choice.kind === "removed" && (
          <Button variant="ghost" size="sm" onClick={changeTo(UNCHANGED_COVER)}>
            Undo
          </Button>
        )}
        <Button
          ref={chooseButton}
          variant="outline"
          size="sm"
          busy={selecting}
          onClick={chooseImage}
        >
          {choice.kind === "chosen" || keepsCover ? "Replace" : "Choose"}
        </Button>
      </div>
      {offersGeneration && <GenerationToggle {...props} />}
    </fieldset>
  );
}

function coverStatus(choice: CoverChoice, hasCover: boolean) {
  if (choice.kind === "chosen") return choice.displayName;
  if (choice.kind === "removed") return "Cover will be removed";
  if (hasCover) return "Current cover image";
  return <span className="text-muted-foreground">JPEG, PNG, or WebP up to 10 MiB</span>;
}

function GenerationToggle({ choice, onChange, onError }: CoverFieldProps) {
  const { settings, loading } = useAppSettings();
  if (loading || !settings.cloudGenerationEnabled || !settings.stabilityConfigured) return null;
  const pressed = choice.kind === "generated";
  return (
    <button
      type="button"
      aria-pressed={pressed}
      onClick={() => {
        onChange(pressed ? UNCHANGED_COVER : { kind: "generated" });
        onError(null);
      }}
      className="flex items-center gap-3 rounded-lg border border-input p-2 pr-4 text-left transition-colors hover:bg-wash disabled:opacity-50 aria-pressed:border-(color:--owner-selection-border) aria-pressed:bg-(color:--owner-selection-background) aria-pressed:bg-(image:--owner-selection-image)"
    >
      <IconTile className="text-(color:--owner-accent)">
        <Sparkles />
      </IconTile>
      <span className="mr-auto flex flex-col">
        <span className="font-medium text-[0.8125rem]">Generate with Stability</span>
        <span className="text-foreground/70 text-xs">Stable Image Core · 3 credits</span>
      </span>
      {pressed && <Check className="size-4" />}
    </button>
  );
}
