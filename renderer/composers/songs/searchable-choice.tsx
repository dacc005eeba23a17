/*
 * Draws one labelled form row whose button opens a searchable list of options. The owner holds the
 * chosen value; the component itself only remembers whether the list is open. A choice travels
 * from the list through `onChange` to the owner and comes back as `value`, which selects both the
 * text on the button and the marked entry.
 */
import { ChevronDown } from "lucide-react";
import { useContext, useId, useState } from "react";
import { cn } from "../../ui/class-names";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/popover";
import type { Choice } from "../../ui/segmented-control";
import type { FieldLabel } from "../fields/field-label";
import { COMPOSER_CONTROL_CLASSES } from "../fields/field-looks";
import { FieldContext, FieldRow } from "../fields/field-rows";
import { SEARCH_LIST_POPOVER_CLASSES, SearchList } from "../fields/search-list";
import { SURPRISE_LABEL } from "./song-draft";

interface SearchableChoiceProps {
  label: FieldLabel;
  value: string;
  /** An option's id is the value that choosing it stores. */
  options: readonly Choice<string>[];
  /**
   * On by default. When it is off, no random entry is added, and the options have to bring their
   * own if the field needs one.
   */
  includeSurprise?: boolean;
  onChange(value: string): void;
}

export function SearchableChoice({
  label,
  value,
  options,
  includeSurprise = true,
  onChange,
}: SearchableChoiceProps) {
  const { disabled } = useContext(FieldContext);
  const [open, setOpen] = useState(false);
  // Ties the button to its list for assistive technology. The button refers to it only while the
  // popover is open.
  const listId = useId();
  // The random entry comes first and has `SURPRISE_LABEL` as its id, so choosing it stores that
  // label like any other value. A value without an entry is still shown, as its bare text.
  const entries = includeSurprise
    ? [{ id: SURPRISE_LABEL, label: `Random ${label}` }, ...options]
    : options;
  return (
    <FieldRow label={label}>
      <Popover open={open} onOpenChange={setOpen}>
        <PopoverTrigger
          role="combobox"
          aria-label={label}
          aria-haspopup="listbox"
          aria-controls={open ? listId : undefined}
          disabled={disabled}
          className={cn(COMPOSER_CONTROL_CLASSES.editor, "flex items-center gap-2 pr-2 text-left")}
        >
          <span className="truncate">{entries.find(({ id }) => id === value)?.label ?? value}</span>
          <span aria-hidden className="ml-auto font-normal text-muted-foreground text-xs">
            {value !== SURPRISE_LABEL && label}
          </span>
          <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
        </PopoverTrigger>
        <PopoverContent align="end" aria-label={label} className={SEARCH_LIST_POPOVER_CLASSES}>
          <SearchList
            id={listId}
            label={label}
            searchLabel={`Search ${label}`}
            placeholder={`Search ${label.toLowerCase()}…`}
            whenEmpty="No matching options"
            entries={entries}
            nameOf={(entry) => entry.label}
            selectedId={value}
            onChoose={({ id }) => {
              // The popover is controlled from here, so a choice has to close it explicitly.
              onChange(id);
              setOpen(false);
            }}
          />
        </PopoverContent>
      </Popover>
    </FieldRow>
  );
}
