import { ChevronDown, Save } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Button } from "../../ui/button";
import { ButtonGroup } from "../../ui/button-group";
import { cn } from "../../ui/class-names";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import { ComposerNotice } from "../composer-notices";
import type { ComposedKind } from "../drafts";
import { ComposerFieldLabel } from "../fields/field-label";
import { COMPOSER_FIELD_ROW_CLASSES, EDITOR_FIELD_SURFACE_CLASSES } from "../fields/field-looks";
import type { Preset } from "./preset-client";
import { DeletePresetDialog, NamePresetDialog } from "./preset-dialogs";
import { PresetMenu } from "./preset-menu";
import type { GeneratedAudioPresets } from "./use-generated-audio-presets";

interface PresetPickerProps<K extends ComposedKind> {
  presets: GeneratedAudioPresets<K>;
  /** The composer is generating. */
  disabled: boolean;
  /** The composer has a draft. */
  canSave: boolean;
}

export function PresetPicker<K extends ComposedKind>({
  presets,
  disabled,
  canSave,
}: PresetPickerProps<K>) {
  const { projectKind, handoff: selected, dirty, loading, saving, error } = presets;
  const [naming, setNaming] = useState(false);
  const [toDelete, setToDelete] = useState<Preset | null>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const deleting = presets.deletingPresetId !== null;
  const busy = disabled || loading || saving || deleting;

  function askForName() {
    presets.clearError();
    setNaming(true);
  }

  const pressedSave = useRef<HTMLElement>(null);
  function save({ currentTarget: button }: { currentTarget: HTMLElement }) {
    if (!selected) return askForName();
    pressedSave.current = button;
    // The toolbar shows a failure.
    presets.saveSelected().catch(() => {});
  }

  // With nothing left to save, the button is disabled and can't hold the focus.
  useEffect(() => {
    const button = pressedSave.current;
    if (saving || !button) return;
    pressedSave.current = null;
    const focusIsLost = [button, document.body].includes(document.activeElement as HTMLElement);
    if (focusIsLost && button.matches(":disabled")) trigger.current?.focus();
  }, [saving]);

  return (
    <>
      <div data-slot="preset-toolbar" className={COMPOSER_FIELD_ROW_CLASSES.editor}>
        <ComposerFieldLabel label="Preset" projectKind={projectKind} />
        <div className="flex gap-2">
          <PresetMenu
            triggerRef={trigger}
            presets={presets.presets}
            selectedId={selected?.presetId}
            caption={loading ? "Loading presets…" : (selected?.presetName ?? "Select preset")}
            dirty={dirty}
            busy={busy}
            onSelect={presets.selectPreset}
            onDelete={(preset) => {
              presets.clearError();
              setToDelete(preset);
            }}
          />
          <ButtonGroup className="not-has-enabled:opacity-50">
            <Tooltip disableHoverableContent>
              <TooltipTrigger asChild>
                <Button
                  variant="outline"
                  aria-label={saving ? "Saving preset" : "Save preset"}
                  aria-busy={saving}
                  busy={saving}
                  disabled={busy || !canSave || (selected && !dirty)}
                  onClick={save}
                  className={cn(SAVE_BUTTON_CLASSES, "w-9")}
                >
                  {!saving && <Save />}
                </Button>
              </TooltipTrigger>
              <TooltipContent>Save preset</TooltipContent>
            </Tooltip>
            <DropdownMenu>
              <DropdownMenuTrigger asChild>
                <Button
                  variant="outline"
                  aria-label="More preset save options"
                  disabled={busy || !canSave}
                  className={cn(SAVE_BUTTON_CLASSES, "w-6")}
                >
                  <ChevronDown className="size-3.5" />
                </Button>
              </DropdownMenuTrigger>
              <DropdownMenuContent align="end">
                <DropdownMenuItem onSelect={askForName}>Save As…</DropdownMenuItem>
              </DropdownMenuContent>
            </DropdownMenu>
          </ButtonGroup>
        </div>
      </div>
      {error && !naming && !toDelete && <ComposerNotice className="my-1.5">{error}</ComposerNotice>}

      <NamePresetDialog
        open={naming}
        selectedName={selected?.presetName}
        busy={busy}
        saving={saving}
        returnFocusTo={trigger}
        onCreate={presets.createPreset}
        onClose={() => setNaming(false)}
      />
      <DeletePresetDialog
        projectKind={projectKind}
        preset={toDelete}
        isSelected={toDelete?.id === selected?.presetId}
        deleting={deleting}
        returnFocusTo={trigger}
        onDelete={presets.deletePreset}
        onClose={() => setToDelete(null)}
      />
    </>
  );
}

// Only the icon dims: the two buttons share one outline.
const SAVE_BUTTON_CLASSES = cn(
  EDITOR_FIELD_SURFACE_CLASSES,
  "h-9 px-0 focus-visible:outline-offset-0 disabled:text-foreground/35 disabled:opacity-100",
);
