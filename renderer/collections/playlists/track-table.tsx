import { RestrictToVerticalAxis } from "@dnd-kit/abstract/modifiers";
import { Accessibility, AutoScroller, Feedback } from "@dnd-kit/dom";
import {
  DragDropProvider,
  type DragEndEvent,
  type DragOverEvent,
  type DragStartEvent,
} from "@dnd-kit/react";
import { isSortable } from "@dnd-kit/react/sortable";
import { type ReactNode, useMemo, useRef, useState } from "react";
import type { PlaylistTrack } from "../../../shared/playlists";
import { isSameTrack } from "../../playback/engine/preview-track";
import { usePersistentPreview } from "../../playback/player/persistent-preview";
import { useRowsNearWindow } from "../../ui/use-rows-near-window";
import { moveTrackId } from "./playlist-tracks";
import type { PlaylistsStore } from "./playlists-store";
import { PlaylistTrackRow, TRACK_ROW_HEIGHT_REM, type TrackActions } from "./track-row";

interface TrackTableProps {
  tracks: PlaylistTrack[];
  busy: boolean;
  store: PlaylistsStore;
  /** The last row has left, and the focus with it. */
  onEmptied(): void;
}

/** Draws only the rows near the window: a drag costs time for every row in the document. */
export function TrackTable({ tracks, busy, store, onEmptied }: TrackTableProps) {
  const body = useRef<HTMLTableSectionElement>(null);
  const { firstRow, endRow } = useRowsNearWindow(body, TRACK_ROW_HEIGHT_REM);
  const { state: player } = usePersistentPreview();
  /** The row that was last focused or lifted is drawn wherever it is. */
  const [heldId, setHeldId] = useState<string>();
  /** During a drag, and after it until the host has answered. Then the host's order holds again. */
  const [draggedOrder, setDraggedOrder] = useState<string[] | null>(null);
  const emptied = useRef(onEmptied);
  emptied.current = onEmptied;
  const actions = useMemo(() => trackActions(store, setHeldId, () => emptied.current()), [store]);
  const byId = useMemo(() => new Map(tracks.map((track) => [track.id, track])), [tracks]);
  const ids = [...byId.keys()];

  function lift({ operation }: DragStartEvent) {
    setHeldId(`${operation.source?.id}`);
    // The body captures the pointer for the length of the drag.
    document.body.style.cursor = "grabbing";
  }

  function passOver({ operation: { source, target, activatorEvent } }: DragOverEvent) {
    if (!source || !target || source.id === target.id) return;
    // The kit would scroll only at the window's edge, behind the title bar or the player.
    if (activatorEvent instanceof KeyboardEvent)
      target.element?.scrollIntoView({ block: "nearest" });
    setDraggedOrder((order) => moveTrackId(order ?? ids, `${source.id}`, `${target.id}`));
  }

  async function drop({ operation: { source }, canceled, nativeEvent }: DragEndEvent) {
    document.body.style.cursor = "";
    if (!canceled && isSortable(source)) {
      const draggedId = `${source.id}`;
      const targetId =
        ids[source.index] === draggedId
          ? trackIdAtPointer(nativeEvent, draggedId)
          : ids[source.index];
      const order = moveTrackId(ids, draggedId, targetId);
      setDraggedOrder(order);
      if (order !== ids) await store.saveTracks(order);
    }
    setDraggedOrder(null);
  }

  function playbackOf({ audio }: PlaylistTrack) {
    if (!audio || !isSameTrack(player.track, audio)) return null;
    return player.active ? "playing" : "paused";
  }

  const rows: ReactNode[] = [];
  let nextIndex = 0;
  for (const [index, id] of (draggedOrder ?? ids).entries()) {
    const track = byId.get(id);
    if (!track || (id !== heldId && (index < firstRow || index >= endRow))) continue;
    if (index > nextIndex) rows.push(<Gap key={nextIndex} rowCount={index - nextIndex} />);
    nextIndex = index + 1;
    rows.push(
      <PlaylistTrackRow
        key={id}
        track={track}
        index={index}
        isLast={nextIndex === tracks.length}
        busy={busy}
        playback={playbackOf(track)}
        actions={actions}
      />,
    );
  }

  return (
    <DragDropProvider
      plugins={PLUGINS}
      modifiers={MODIFIERS}
      onDragStart={lift}
      onDragOver={passOver}
      onDragEnd={drop}
    >
      <div className="px-2">
        <table
          aria-rowcount={tracks.length + 1}
          className="w-full table-fixed border-separate border-spacing-0"
        >
          <thead>
            <tr className="eyebrow text-left text-muted-foreground *:h-9 *:border-b *:font-medium">
              <th className="w-9">
                <span className="sr-only">Reorder</span>
              </th>
              <th className="w-12 pr-3 text-center">#</th>
              <th>TRACK NAME</th>
              <th className="w-1/5 max-lg:hidden">SOURCE</th>
              <th className="w-24 text-right">DURATION</th>
              <th className="w-14">
                <span className="sr-only">Actions</span>
              </th>
            </tr>
          </thead>
          <tbody ref={body} className="[overflow-anchor:none] before:block before:h-1.5">
            {rows}
            {nextIndex < tracks.length && <Gap rowCount={tracks.length - nextIndex} />}
          </tbody>
        </table>
      </div>
    </DragDropProvider>
  );
}

/** Holds the place of rows that are not drawn. */
function Gap({ rowCount }: { rowCount: number }) {
  return <tr inert style={{ height: `${rowCount * TRACK_ROW_HEIGHT_REM}rem` }} />;
}

function trackActions(
  store: PlaylistsStore,
  hold: TrackActions["hold"],
  onEmptied: () => void,
): TrackActions {
  const trackIds = () => store.state.current.playlist?.tracks.map(({ id }) => id) ?? [];
  return {
    hold,
    play: (id) => store.play(id),

    move(id, places) {
      const ids = trackIds();
      void store.saveTracks(moveTrackId(ids, id, ids[ids.indexOf(id) + places]));
    },

    async remove(id) {
      const ids = trackIds();
      const index = ids.indexOf(id);
      const neighbourId = ids[index + 1] ?? ids[index - 1];
      if (!(await store.saveTracks(ids.toSpliced(index, 1)))) return;
      if (!neighbourId) return onEmptied();
      const menuButton = `[data-playlist-track-id="${neighbourId}"] [aria-haspopup]`;
      document.querySelector<HTMLElement>(menuButton)?.focus();
    },
  };
}

/** For a drop so quick that the kit saw no row pass. */
function trackIdAtPointer(event: Event | undefined, draggedId: string) {
  if (!(event instanceof PointerEvent)) return undefined;
  return document
    .elementsFromPoint(event.clientX, event.clientY)
    .map(
      (element) =>
        element.closest<HTMLElement>("[data-playlist-track-id]")?.dataset.playlistTrackId,
    )
    .find((id) => id !== undefined && id !== draggedId);
}

/** The kit's own announcements would read out the ids. */
function announcing(words: (title: string, position: number) => string) {
  return ({ operation: { source, target } }: Pick<DragOverEvent, "operation">) => {
    if (!isSortable(source)) return undefined;
    return words(source.data.title, (isSortable(target) ? target : source).index + 1);
  };
}

const announceDrop = announcing((title, position) => `Dropped ${title} at position ${position}.`);
const announceCancel = announcing((title) => `Cancelled moving ${title}.`);

const MODIFIERS = [RestrictToVerticalAxis];
/** Without the kit's plugins for cursor and selection: they restyle every element, twice a drag. */
const PLUGINS = [
  AutoScroller,
  Feedback,
  Accessibility.configure({
    announcements: {
      dragstart: announcing((title, position) => `Picked up ${title} at position ${position}.`),
      dragover: announcing((title, position) => `${title} is at position ${position}.`),
      dragend: (event: DragEndEvent) => (event.canceled ? announceCancel : announceDrop)(event),
    },
  }),
];
