import { SortableKeyboardPlugin } from "@dnd-kit/dom/sortable";
import { useSortable } from "@dnd-kit/react/sortable";
import { ArrowDown, ArrowUp, Ellipsis, GripVertical, Pause, Play, Trash2 } from "lucide-react";
import { memo, useMemo, useState } from "react";
import type { PlaylistTrack } from "../../../shared/playlists";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS, ProductAreaGradientIcon } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { KIND_PLURAL_LABELS } from "../collected-kinds";
import { formatTracksDuration } from "./playlist-tracks";

export interface TrackActions {
  /** The row has the focus, and must stay drawn. */
  hold(trackId: string): void;
  play(trackId: string): void;
  move(trackId: string, places: -1 | 1): void;
  remove(trackId: string): void;
}

interface TrackRowProps {
  track: PlaylistTrack;
  index: number;
  isLast: boolean;
  busy: boolean;
  /** Null unless the track is the one in the player. */
  playback: "playing" | "paused" | null;
  actions: TrackActions;
}

export const TRACK_ROW_HEIGHT_REM = 3.25;

/** Without the kit's other plugin, which would move rows in the document behind React's back. */
const SORTABLE_PLUGINS = [SortableKeyboardPlugin];

// The grip and the menu are never `disabled`, which would take the focus from a row being moved.
const QUIET_BUTTON = {
  variant: "ghost",
  size: "icon",
  className: "mx-auto flex text-muted-foreground hover:text-foreground aria-disabled:opacity-100",
} as const;

export const PlaylistTrackRow = memo(function PlaylistTrackRow(props: TrackRowProps) {
  const { track, index, busy, playback, actions } = props;
  const { id, audio } = track;
  const title = audio?.title ?? "unavailable track";
  const data = useMemo(() => ({ title }), [title]);
  const { ref, handleRef } = useSortable({
    id,
    index,
    data,
    disabled: busy,
    plugins: SORTABLE_PLUGINS,
  });
  const play = () => actions.play(id);
  return (
    <tr
      ref={ref}
      data-playlist-track-id={id}
      aria-rowindex={index + 2}
      onFocus={() => actions.hold(id)}
      aria-current={playback ? true : undefined}
      className="group/row rounded-lg *:h-13 *:first:rounded-l-lg *:last:rounded-r-lg hover:*:bg-wash aria-[current]:text-(color:--playlist-accent) aria-[current]:*:bg-(color:--playlist-accent-background) data-dnd-dragging:bg-popover data-dnd-dragging:shadow-floating data-dnd-dragging:outline data-dnd-dragging:outline-foreground/25"
    >
      <td>
        <Button
          {...QUIET_BUTTON}
          ref={handleRef}
          aria-label={`Reorder ${title}`}
          className={`${QUIET_BUTTON.className} cursor-grab touch-none`}
        >
          <GripVertical />
        </Button>
      </td>
      <td className="pr-3">
        <Button
          {...QUIET_BUTTON}
          aria-label={`${playback === "playing" ? "Pause" : "Play"} ${title}`}
          disabled={!audio}
          onClick={play}
          className={`${QUIET_BUTTON.className} font-normal tabular-nums group-aria-[current]/row:text-inherit`}
        >
          {playback === "playing" ? (
            <Pause className="size-3.5 fill-current" />
          ) : (
            <>
              <span className="group-focus-within/row:hidden group-hover/row:hidden">
                {index + 1}
              </span>
              <Play className="hidden size-3.5 fill-current group-focus-within/row:block group-hover/row:block" />
            </>
          )}
        </Button>
      </td>
      <td>
        {/* The number before it is the keyboard's way to play. */}
        <button
          type="button"
          tabIndex={-1}
          disabled={!audio}
          onClick={play}
          className="block w-full pr-4 text-left disabled:text-muted-foreground"
        >
          <span className="block truncate font-medium">{audio?.title ?? "Unavailable track"}</span>{" "}
          <span className="block truncate text-muted-foreground text-xs group-aria-[current]/row:text-foreground/70">
            {audio ? `Variation ${audio.ordinal}` : "Remove this track or restore its audio"}
          </span>
        </button>
      </td>
      <td className="max-lg:hidden">
        <span className="flex items-center gap-2 text-[0.8125rem] text-muted-foreground group-aria-[current]/row:text-foreground/70">
          {audio ? (
            <ProductAreaGradientIcon
              area={KIND_PRODUCT_AREAS[audio.projectKind]}
              className="size-4"
            />
          ) : (
            <PRODUCT_AREA_ICONS.playlists className="size-4" />
          )}
          {audio ? KIND_PLURAL_LABELS[audio.projectKind] : "—"}
        </span>
      </td>
      <td className="text-right text-[0.8125rem] text-muted-foreground group-aria-[current]/row:text-foreground/70 tabular-nums">
        {audio ? formatTracksDuration([audio]) : "—"}
      </td>
      <td>
        <TrackMenu {...props} title={title} />
      </td>
    </tr>
  );
});

function TrackMenu({
  track,
  index,
  isLast,
  busy,
  actions,
  title,
}: TrackRowProps & { title: string }) {
  const [open, setOpen] = useState(false);
  return (
    <DropdownMenu open={open} onOpenChange={(wanted) => setOpen(wanted && !busy)}>
      <DropdownMenuTrigger asChild>
        <Button {...QUIET_BUTTON} aria-label={`Actions for ${title}`} aria-disabled={busy}>
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-52">
        <DropdownMenuItem disabled={index === 0} onSelect={() => actions.move(track.id, -1)}>
          <ArrowUp />
          Move up
        </DropdownMenuItem>
        <DropdownMenuItem disabled={isLast} onSelect={() => actions.move(track.id, 1)}>
          <ArrowDown />
          Move down
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => actions.remove(track.id)}>
          <Trash2 />
          Remove from playlist
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
