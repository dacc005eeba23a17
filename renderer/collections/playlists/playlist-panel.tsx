import { Download, Ellipsis, Pencil, Play, Plus, Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import { MAX_PLAYLIST_TRACKS, type Playlist } from "../../../shared/playlists";
import { useTrimSaves } from "../../editor/trim/trim-saves";
import { PlainView } from "../../page-kit/plain-views";
import { OWNER_HERO_SURFACE_CLASSES } from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { counted } from "../counted";
import { DIMS_LATE_CLASSES, PLAYLIST_ACTION_CLASSES } from "./playlist-looks";
import { availablePlaylistAudio, formatTracksDuration } from "./playlist-tracks";
import type { PlaylistsStore } from "./playlists-store";
import { TrackTable } from "./track-table";

interface PlaylistPanelProps {
  playlist: Playlist;
  busy: boolean;
  exportStatus: string | null;
  store: PlaylistsStore;
  onAsk(dialog: "add" | "rename" | "delete"): void;
}

export function PlaylistPanel(props: PlaylistPanelProps) {
  const { playlist, busy, exportStatus, store, onAsk } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  const available = availablePlaylistAudio(playlist);
  const unavailableCount = playlist.tracks.length - available.length;
  const isFull = playlist.tracks.length >= MAX_PLAYLIST_TRACKS;
  return (
    <>
      <header className="flex flex-wrap items-center gap-x-6 gap-y-4 p-5">
        <div className="flex min-w-0 flex-1 basis-64 items-center gap-4">
          <div
            className={cn(
              OWNER_HERO_SURFACE_CLASSES,
              "grid size-14 shrink-0 place-items-center rounded-card",
            )}
          >
            <PRODUCT_AREA_ICONS.playlists className="size-6" />
          </div>
          <div className="min-w-0">
            <h2
              ref={heading}
              tabIndex={-1}
              className="wrap-anywhere rounded-xs font-semibold text-[1.375rem]/7 tracking-[-0.02em]"
            >
              {playlist.name}
            </h2>
            <p className="help-text mt-0.5 tabular-nums">
              {counted(playlist.trackCount, "track")} · {formatTracksDuration(available)}
              {unavailableCount > 0 && ` · ${unavailableCount} unavailable`}
            </p>
          </div>
        </div>
        <div className="flex items-center gap-2">
          <Button
            disabled={available.length === 0}
            onClick={() => store.playAll()}
            className={PLAYLIST_ACTION_CLASSES}
          >
            <Play className="size-3.5 fill-current" />
            Play all
          </Button>
          <Button
            variant="outline"
            disabled={busy || isFull}
            onClick={() => onAsk("add")}
            className={cn(!isFull && DIMS_LATE_CLASSES)}
          >
            <Plus />
            Add tracks
          </Button>
          <PlaylistMenu {...props} exportable={available.length > 0 && unavailableCount === 0} />
        </div>
      </header>
      <p role="status" className="help-text wrap-anywhere px-5 not-empty:pb-3">
        {exportStatus}
      </p>

      {playlist.tracks.length > 0 ? (
        <>
          <TrackTable
            tracks={playlist.tracks}
            busy={busy}
            store={store}
            onEmptied={() => heading.current?.focus()}
          />
          <p className="mt-auto px-5 py-4 text-muted-foreground text-xs">
            Drag tracks to reorder, or use a track’s menu to move it.
          </p>
        </>
      ) : (
        <div className="flex flex-1 border-t">
          <PlainView
            icon={PRODUCT_AREA_ICONS.playlists}
            heading="h2"
            title="Start your playlist"
            description="Add completed tracks from your libraries, then arrange them in the order you want to hear."
          >
            <Button variant="outline" onClick={() => onAsk("add")}>
              <Plus />
              Add tracks
            </Button>
          </PlainView>
        </div>
      )}
    </>
  );
}

function PlaylistMenu({
  playlist,
  busy,
  store,
  onAsk,
  exportable,
}: PlaylistPanelProps & { exportable: boolean }) {
  const [open, setOpen] = useState(false);
  const trimSaves = useTrimSaves();
  const takeIds = availablePlaylistAudio(playlist).map(({ variationId }) => variationId);

  return (
    <DropdownMenu open={open} onOpenChange={(wanted) => setOpen(wanted && !busy)}>
      <DropdownMenuTrigger asChild>
        {/* Not `disabled`, which would cost it the focus during a download. */}
        <Button
          variant="ghost"
          size="icon"
          aria-label="Playlist actions"
          aria-disabled={busy}
          className="aria-disabled:animate-dim aria-disabled:opacity-100"
        >
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-48">
        <DropdownMenuItem onSelect={() => onAsk("rename")}>
          <Pencil />
          Rename
        </DropdownMenuItem>
        <DropdownMenuItem
          disabled={busy || !exportable}
          onSelect={() => store.downloadZip(trimSaves.retry(...takeIds))}
        >
          <Download />
          Download ZIP…
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onSelect={() => onAsk("delete")}>
          <Trash2 />
          Delete playlist
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
