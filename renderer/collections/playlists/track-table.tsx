import { RestrictToVerticalAxis } from "@dnd-kit/abstract/modifiers";
import { Accessibility, defaultPreset } from "@dnd-kit/dom";
import { DragDropProvider, type DragEndEvent, type DragOverEvent } from "@dnd-kit/react";
import { isSortable } from "@dnd-kit/react/sortable";
import { useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { PlaylistTrack } from "../../../shared/playlists";
import { usePersistentPreview } from "../../playback/persistent-preview";
import { isSameTrack } from "../../playback/preview-track";
import { moveTrackId } from "./playlist-tracks";
import type { PlaylistsStore } from "./playlists-store";
import { PlaylistTrackRow, SavingContext, type TrackActions } from "./track-row";

interface TrackTableProps {
  tracks: PlaylistTrack[];
  busy: boolean;
  store: PlaylistsStore;
  /** The last row has left, and the focus with it. */
  onEmptied(): void;
}

export function TrackTable({ tracks, busy, store, onEmptied }: TrackTableProps) {
  const table = useRef<HTMLTableElement>(null);
  const { state: player } = usePersistentPreview();
  /** The order in which a drag has left the rows, until the host has answered. */
  const [dropped, setDropped] = useState<PlaylistTrack[] | null>(null);
  const emptied = useRef(onEmptied);
  emptied.current = onEmptied;
  const actions = useMemo(() => trackActions(store, () => emptied.current()), [store]);

  async function drop(event: DragEndEvent) {
    const { source } = event.operation;
    if (event.canceled || !isSortable(source) || !table.current) return;
    const ids = tracks.map(({ id }) => id);
    const draggedId = String(source.id);
    const targetId =
      source.index === source.initialIndex
        ? trackIdAtPointer(table.current, event.nativeEvent, draggedId)
        : ids[source.index];
    const order = moveTrackId(ids, draggedId, targetId);
    if (order === ids) return;

    // The kit has moved the rows in the document itself. React must see that order once, or it
    // would not know to put them back when the host refuses.
    const byId = new Map(tracks.map((track) => [track.id, track]));
    flushSync(() => setDropped(order.flatMap((id) => byId.get(id) ?? [])));
    await store.saveTracks(order);
    setDropped(null);
  }

  function playbackOf({ audio }: PlaylistTrack) {
    if (!audio || !isSameTrack(player.track, audio)) return null;
    return player.active ? "playing" : "paused";
  }

  return (
    <DragDropProvider
      plugins={PLUGINS}
      modifiers={MODIFIERS}
      onBeforeDragStart={(event) => store.getSnapshot().busy && event.preventDefault()}
      onDragEnd={drop}
    >
      <div className="px-2">
        <table ref={table} className="w-full table-fixed border-separate border-spacing-0">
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
          <SavingContext value={busy}>
            <tbody className="before:block before:h-1.5">
              {(dropped ?? tracks).map((track, index) => (
                <PlaylistTrackRow
                  key={track.id}
                  track={track}
                  index={index}
                  isLast={index === tracks.length - 1}
                  playback={playbackOf(track)}
                  actions={actions}
                />
              ))}
            </tbody>
          </SavingContext>
        </table>
      </div>
    </DragDropProvider>
  );
}

function trackActions(store: PlaylistsStore, onEmptied: () => void): TrackActions {
  const trackIds = () => store.getSnapshot().playlist?.tracks.map(({ id }) => id) ?? [];
  return {
    play: (id) => store.play(id),

    move(id, places) {
      const ids = trackIds();
      void store.saveTracks(moveTrackId(ids, id, ids[ids.indexOf(id) + places]));
    },

    async remove(id) {
      const ids = trackIds();
      const index = ids.indexOf(id);
      const neighbourId = ids[index + 1] ?? ids[index - 1];
      const removed = await store.saveTracks(ids.toSpliced(index, 1));
      if (!removed || document.activeElement !== document.body) return;
      if (!neighbourId) return onEmptied();
      const menuButton = `[data-playlist-track-id="${neighbourId}"] [aria-haspopup]`;
      document.querySelector<HTMLElement>(menuButton)?.focus();
    },
  };
}

/** For a drop so quick that the kit saw no row pass. */
function trackIdAtPointer(table: Element, event: Event | undefined, draggedId: string) {
  if (!(event instanceof PointerEvent)) return undefined;
  return document
    .elementsFromPoint(event.clientX, event.clientY)
    .map((element) => element.closest<HTMLElement>("[data-playlist-track-id]"))
    .map((row) => (table.contains(row) ? row?.dataset.playlistTrackId : undefined))
    .find((id) => id !== undefined && id !== draggedId);
}

/** The kit's own announcements would read out the ids. */
function announcing(words: (title: string, position: number) => string) {
  return ({ operation: { source } }: Pick<DragOverEvent, "operation">) =>
    isSortable(source) ? words(source.data.title, source.index + 1) : undefined;
}

const announceDrop = announcing((title, position) => `Dropped ${title} at position ${position}.`);
const announceCancel = announcing((title) => `Cancelled moving ${title}.`);

const MODIFIERS = [RestrictToVerticalAxis];
const PLUGINS = [
  ...defaultPreset.plugins.filter((plugin) => plugin !== Accessibility),
  Accessibility.configure({
    announcements: {
      dragstart: announcing((title, position) => `Picked up ${title} at position ${position}.`),
      dragover: announcing((title, position) => `${title} is at position ${position}.`),
      dragend: (event: DragEndEvent) => (event.canceled ? announceCancel : announceDrop)(event),
    },
  }),
];
