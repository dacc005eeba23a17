import { ChevronDown, Trash2 } from "lucide-react";
import { type RefObject, useRef, useState } from "react";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/popover";
import { COMPOSER_CONTROL_CLASSES } from "../fields/field-looks";
import { SEARCH_LIST_POPOVER_CLASSES, SearchList } from "../fields/search-list";
import type { Preset } from "./preset-client";

interface PresetListProps {
  presets: readonly Preset[];
  selectedId: string | undefined;
  busy: boolean;
  onSelect(presetId: string): Promise<void>;
  onDelete(preset: Preset): void;
}

interface PresetMenuProps extends PresetListProps {
  triggerRef: RefObject<HTMLButtonElement | null>;
  caption: string;
  dirty: boolean;
}

const LIST_ID = "generated-audio-preset-options";

export function PresetMenu({ triggerRef, caption, dirty, ...list }: PresetMenuProps) {
  const [open, setOpen] = useState(false);
  // A choice may raise the guard's question. The menu waits under it, and takes the focus back.
  const choice = useRef<"none" | "pending" | "settled">("none");

  async function choose(presetId: string) {
    choice.current = "pending";
    await list.onSelect(presetId);
    choice.current = "settled";
    setOpen(false);
  }

  function placeFocus() {
    if (choice.current === "settled") triggerRef.current?.focus();
    choice.current = "none";
  }

  return (
    <Popover open={open} onOpenChange={(next) => choice.current === "pending" || setOpen(next)}>
      <PopoverTrigger
        ref={triggerRef}
        role="combobox"
        aria-label="Saved preset"
        aria-haspopup="listbox"
        aria-controls={open ? LIST_ID : undefined}
        disabled={list.busy}
        className={cn(COMPOSER_CONTROL_CLASSES.editor, "flex items-center gap-2 pr-2 text-left")}
      >
        <span className={cn("truncate", !list.selectedId && "font-normal text-muted-foreground")}>
          {caption}
        </span>
        {dirty && (
          <span
            role="status"
            aria-label="Unsaved changes"
            title="Unsaved changes"
            className="size-2 shrink-0 rounded-pill bg-warning"
          />
        )}
        <ChevronDown className="ml-auto size-3.5 shrink-0 text-muted-foreground" />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        onCloseAutoFocus={placeFocus}
        aria-label="Saved presets"
        className={SEARCH_LIST_POPOVER_CLASSES}
      >
        <PresetList
          {...list}
          onSelect={choose}
          onDelete={(preset) => {
            setOpen(false);
            list.onDelete(preset);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}

function PresetList({ presets, selectedId, busy, onSelect, onDelete }: PresetListProps) {
  return (
    <SearchList
      id={LIST_ID}
      label="Saved presets"
      searchLabel="Search saved presets"
      placeholder="Search presets…"
      whenEmpty={presets.length > 0 ? "No matching presets" : "No saved presets"}
      entries={presets}
      nameOf={({ name }) => name}
      selectedId={selectedId}
      wraps
      onChoose={({ id }) => onSelect(id)}
      actionOf={(preset, active, activate) => (
        <Button
          key={preset.id}
          variant="ghost"
          size="icon-sm"
          aria-label={`Delete preset “${preset.name}”`}
          // Tab leads from the search to the active row's button, not through all of them.
          tabIndex={active ? 0 : -1}
          disabled={busy}
          onMouseMove={activate}
          onClick={() => onDelete(preset)}
          className={cn(
            "rounded-sm text-muted-foreground -outline-offset-2 hover:text-error",
            !active && "opacity-0",
          )}
        >
          <Trash2 className="size-3.5" />
        </Button>
      )}
    />
  );
}
