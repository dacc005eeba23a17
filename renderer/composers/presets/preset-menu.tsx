import { Check, ChevronDown, Search, Trash2 } from "lucide-react";
import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from "react";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/popover";
import { COMPOSER_CONTROL_CLASSES } from "../fields/field-looks";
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
        className="w-(--radix-popover-trigger-width) min-w-56 gap-0 overflow-hidden rounded-xl p-0"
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

/** The focus stays in the search field, which points at the active row. */
function PresetList({ presets, selectedId, busy, onSelect, onDelete }: PresetListProps) {
  const [search, setSearch] = useState("");
  const [activeIndex, setActiveIndex] = useState(() =>
    Math.max(
      presets.findIndex(({ id }) => id === selectedId),
      0,
    ),
  );
  const wanted = search.trim().toLowerCase();
  const rows = presets.filter(({ name }) => name.toLowerCase().includes(wanted));
  const active = rows[activeIndex];
  const activeRowId = active && rowId(active);

  useEffect(() => {
    if (activeRowId) document.getElementById(activeRowId)?.scrollIntoView({ block: "nearest" });
  }, [activeRowId]);

  function steer(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step && event.key !== "Enter") return;
    event.preventDefault();
    if (!active) return;
    if (step) setActiveIndex((activeIndex + step + rows.length) % rows.length);
    else void onSelect(active.id);
  }

  return (
    <>
      <div className="flex items-center gap-2 border-b px-3">
        <Search className="size-4 shrink-0 text-muted-foreground" />
        <input
          type="search"
          aria-label="Search saved presets"
          aria-controls={LIST_ID}
          aria-activedescendant={activeRowId}
          placeholder="Search presets…"
          spellCheck={false}
          value={search}
          onChange={({ target }) => {
            setSearch(target.value);
            setActiveIndex(0);
          }}
          onKeyDown={steer}
          className="h-10 min-w-0 flex-1 outline-none placeholder:text-muted-foreground [&::-webkit-search-cancel-button]:hidden"
        />
      </div>
      <div
        tabIndex={-1}
        className="relative has-[[role=listbox]:empty]:p-0 max-h-[min(18rem,calc(var(--radix-popover-content-available-height)-3rem))] scroll-py-1 overflow-y-auto p-1 outline-none"
      >
        <div id={LIST_ID} role="listbox" aria-label="Saved presets">
          {rows.map((preset, index) => (
            <button
              key={preset.id}
              type="button"
              role="option"
              id={rowId(preset)}
              aria-selected={preset.id === selectedId}
              tabIndex={-1}
              title={preset.name}
              onMouseMove={() => setActiveIndex(index)}
              onClick={() => onSelect(preset.id)}
              className={cn(
                "flex h-8 w-full items-center gap-2 rounded-md pr-8 pl-2 text-left outline-none",
                preset === active && "bg-foreground/8",
              )}
            >
              <Check className={cn("size-4 shrink-0", preset.id !== selectedId && "invisible")} />
              <span className="truncate">{preset.name}</span>
            </button>
          ))}
        </div>
        {/* A listbox holds only options, so their buttons stand in a column over its edge. Tab leads
            from the search to the active row's button, not through all of them. */}
        <div className="absolute top-1.5 right-1.5 flex flex-col gap-1">
          {rows.map((preset, index) => (
            <Button
              key={preset.id}
              variant="ghost"
              size="icon-sm"
              aria-label={`Delete preset “${preset.name}”`}
              tabIndex={preset === active ? 0 : -1}
              disabled={busy}
              onMouseMove={() => setActiveIndex(index)}
              onClick={() => onDelete(preset)}
              className={cn(
                "rounded-sm text-muted-foreground -outline-offset-2 hover:text-error",
                preset !== active && "opacity-0",
              )}
            >
              <Trash2 className="size-3.5" />
            </Button>
          ))}
        </div>
      </div>
      {rows.length === 0 && (
        <p role="status" className="help-text px-3 py-6 text-center">
          {presets.length > 0 ? "No matching presets" : "No saved presets"}
        </p>
      )}
    </>
  );
}

function rowId({ id }: Preset) {
  return `generated-audio-preset-${id}`;
}
