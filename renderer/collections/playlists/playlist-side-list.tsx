import { useState } from "react";
import { cn } from "../../ui/class-names";
import { SearchInput } from "../../ui/search-input";
import { DIMS_LATE_CLASSES } from "./playlist-looks";
import type { PlaylistsState } from "./playlists-store";

export function PlaylistSideList({
  playlists,
  loadingList,
  selectedId,
  busy,
  onSelect,
}: PlaylistsState & { onSelect(id: string): void }) {
  const [search, setSearch] = useState("");
  const matching = playlists.filter(({ name }) =>
    name.toLowerCase().includes(search.toLowerCase()),
  );
  const isEmpty = !loadingList && playlists.length === 0;
  return (
    <div className="top-[calc(var(--titlebar-height)+0.5rem)] flex flex-col gap-2 md:sticky">
      <SearchInput
        aria-label="Search playlists"
        placeholder="Search playlists…"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <nav
        aria-label="Playlists"
        className="-mx-1 flex max-h-44 flex-col gap-0.5 overflow-y-auto p-1 empty:hidden md:max-h-[calc(100dvh-var(--preview-bar-room)-7rem)]"
      >
        {matching.map(({ id, name, trackCount }) => (
          <button
            key={id}
            type="button"
            title={name}
            aria-current={id === selectedId ? "page" : undefined}
            disabled={busy}
            onClick={() => onSelect(id)}
            className={cn(
              "flex h-9 shrink-0 items-center gap-3 rounded-control px-3 text-left transition-colors hover:bg-wash",
              "aria-[current]:bg-(color:--playlist-accent-background) aria-[current]:font-semibold aria-[current]:text-(color:--playlist-accent)",
              DIMS_LATE_CLASSES,
            )}
          >
            <span className="mr-auto truncate">{name}</span>{" "}
            <span
              className={cn("text-xs tabular-nums", id !== selectedId && "text-muted-foreground")}
            >
              {trackCount}
            </span>
          </button>
        ))}
      </nav>
      {(isEmpty || (search !== "" && matching.length === 0)) && (
        <p role="status" className="help-text px-3 py-2">
          {isEmpty ? "Your playlists will appear here." : "No matching playlists."}
        </p>
      )}
    </div>
  );
}
