import { useSortable } from "@dnd-kit/react/sortable";
import { ArrowDown, ArrowUp, Ellipsis, GripVertical, Pause, Play, Trash2 } from "lucide-react";
import { createContext, memo, useContext, useEffect, useMemo, useRef, useState } from "react";
import type { PlaylistTrack } from "../../../shared/playlists";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS, ProductAreaGradientIcon } from "../../theme/area-icons";
import { buttonVariants } from "../../ui/button";
import { cn } from "../../ui/class-names";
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
  play(trackId: string): void;
  move(trackId: string, places: -1 | 1): void;
  remove(trackId: string): void;
}

interface TrackRowProps {
  track: PlaylistTrack;
  index: number;
  isLast: boolean;
  /** Null unless the track is the one in the player. */
  playback: "playing" | "paused" | null;
  actions: TrackActions;
}

/** Not a prop, so that a save draws two buttons of each row anew and not five hundred rows. */
export const SavingContext = createContext(false);

const ICON_BUTTON_CLASSES = cn(
  buttonVariants({ variant: "ghost", size: "icon" }),
  "mx-auto flex text-muted-foreground transition-none hover:text-foreground aria-disabled:opacity-100",
);
const PLAY_BUTTON_CLASSES = cn(
  ICON_BUTTON_CLASSES,
  "font-normal tabular-nums in-aria-[current]:text-inherit",
);

export const PlaylistTrackRow = memo(function PlaylistTrackRow(props: TrackRowProps) {
  const { track, index, playback, actions } = props;
  const { id, audio } = track;
  const title = audio?.title ?? "unavailable track";
  const data = useMemo(() => ({ title }), [title]);
  const { ref, handleRef } = useSortable({ id, index, data });
  const play = () => actions.play(id);
  return (
    <tr
      ref={ref}
      data-playlist-track-id={id}
      aria-current={playback ? true : undefined}
      className="group/row rounded-lg *:h-13 *:first:rounded-l-lg *:last:rounded-r-lg hover:*:bg-wash aria-[current]:text-(color:--playlist-accent) aria-[current]:*:bg-(color:--playlist-accent-background) data-dnd-dragging:bg-popover data-dnd-dragging:shadow-floating data-dnd-dragging:ring-1 data-dnd-dragging:ring-foreground/15"
    >
      <td>
        <DragHandle title={title} handleRef={handleRef} />
      </td>
      <td className="pr-3">
        <button
          type="button"
          aria-label={`${playback === "playing" ? "Pause" : "Play"} ${title}`}
          disabled={!audio}
          onClick={play}
          className={PLAY_BUTTON_CLASSES}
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
        </button>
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
          <span className="block truncate text-muted-foreground text-xs">
            {audio ? `Variation ${audio.ordinal}` : "Remove this track or restore its audio"}
          </span>
        </button>
      </td>
      <td className="max-lg:hidden">
        <span className="flex items-center gap-2 text-[0.8125rem] text-muted-foreground">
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
      <td className="text-right text-[0.8125rem] text-muted-foreground tabular-nums">
        {audio ? formatTracksDuration([audio]) : "—"}
      </td>
      <td>
        <TrackMenu {...props} title={title} />
      </td>
    </tr>
  );
});

// Neither button is ever `disabled`, which would take the focus from the row that is being moved.

const GRIP = <GripVertical />;
const ELLIPSIS = <Ellipsis />;

function DragHandle({
  title,
  handleRef,
}: {
  title: string;
  handleRef(grip: Element | null): void;
}) {
  return (
    <button
      ref={handleRef}
      type="button"
      aria-label={`Reorder ${title}`}
      aria-disabled={useContext(SavingContext)}
      className={`${ICON_BUTTON_CLASSES} cursor-grab touch-none`}
    >
      {GRIP}
    </button>
  );
}

/** The menu exists only while it is open: each one listens to every key pressed in the window. */
function TrackMenu({ track, index, isLast, actions, title }: TrackRowProps & { title: string }) {
  const saving = useContext(SavingContext);
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const label = `Actions for ${title}`;

  useEffect(() => {
    if (open) return () => button.current?.focus({ preventScroll: true });
  }, [open]);

  return (
    <div className="relative">
      <button
        ref={button}
        type="button"
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-disabled={saving}
        onClick={() => setOpen(!saving)}
        className={ICON_BUTTON_CLASSES}
      >
        {ELLIPSIS}
      </button>
      {open && (
        <DropdownMenu open onOpenChange={setOpen}>
          <DropdownMenuTrigger
            aria-label={label}
            className="invisible absolute inset-x-3 inset-y-0"
          />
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
      )}
    </div>
  );
}
