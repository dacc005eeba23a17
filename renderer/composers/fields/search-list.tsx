import { Check, Search } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useState } from "react";
import { clamp } from "../../../shared/clamp";
import { cn } from "../../ui/class-names";

export const SEARCH_LIST_POPOVER_CLASSES =
  "w-(--radix-popover-trigger-width) min-w-56 gap-0 overflow-hidden rounded-xl p-0";

interface SearchListProps<Entry> {
  id: string;
  label: string;
  searchLabel: string;
  placeholder: string;
  whenEmpty: string;
  entries: readonly Entry[];
  nameOf(entry: Entry): string;
  selectedId: string | undefined;
  /** Whether the arrow keys lead from one end of the list to the other. */
  wraps?: boolean;
  onChoose(entry: Entry): unknown;
  /** A control that stands over the edge of each row. */
  actionOf?(entry: Entry, active: boolean, activate: () => void): ReactNode;
}

/** A list with a search field above it. The focus stays in the field, which points at a row. */
export function SearchList<Entry extends { id: string }>(props: SearchListProps<Entry>) {
  const { id: listId, entries, nameOf, selectedId, onChoose, actionOf } = props;
  const [search, setSearch] = useState("");
  const [activeIndex, setActiveIndex] = useState(() =>
    Math.max(
      entries.findIndex(({ id }) => id === selectedId),
      0,
    ),
  );
  const wanted = search.trim().toLowerCase();
  const rows = entries.filter((entry) => nameOf(entry).toLowerCase().includes(wanted));
  const rowId = ({ id }: Entry) => `${listId}-${encodeURIComponent(id)}`;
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
    if (!step) return void onChoose(active);
    const next = activeIndex + step;
    setActiveIndex(
      props.wraps ? (next + rows.length) % rows.length : clamp(next, 0, rows.length - 1),
    );
  }

  return (
    <>
      <div className="flex items-center gap-2 border-b px-3">
        <Search className="size-4 shrink-0 text-muted-foreground" />
        <input
          type="search"
          aria-label={props.searchLabel}
          aria-controls={listId}
          aria-activedescendant={activeRowId}
          placeholder={props.placeholder}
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
        className="relative has-[[role=listbox]:empty]:p-0 max-h-[min(18rem,calc(var(--radix-popover-content-available-height,100vh)-3rem))] scroll-py-1 overflow-y-auto p-1 outline-none"
      >
        <div id={listId} role="listbox" aria-label={props.label}>
          {rows.map((entry, index) => (
            <button
              key={entry.id}
              type="button"
              role="option"
              id={rowId(entry)}
              aria-selected={entry.id === selectedId}
              tabIndex={-1}
              title={nameOf(entry)}
              onMouseMove={() => setActiveIndex(index)}
              onClick={() => onChoose(entry)}
              className={cn(
                "flex h-8 w-full items-center gap-2 rounded-md px-2 text-left outline-none",
                actionOf && "pr-8",
                entry === active && "bg-foreground/8",
              )}
            >
              <Check className={cn("size-4 shrink-0", entry.id !== selectedId && "invisible")} />
              <span className="truncate">{nameOf(entry)}</span>
            </button>
          ))}
        </div>
        {/* A listbox holds only options, so their buttons stand in a column over its edge. */}
        <div className="absolute top-1.5 right-1.5 flex flex-col gap-1">
          {actionOf &&
            rows.map((entry, index) =>
              actionOf(entry, entry === active, () => setActiveIndex(index)),
            )}
        </div>
      </div>
      {rows.length === 0 && (
        <p role="status" className="help-text px-3 py-6 text-center">
          {props.whenEmpty}
        </p>
      )}
    </>
  );
}
