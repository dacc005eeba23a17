import { Plus } from "lucide-react";
import { useContext, useEffect, useRef, useState } from "react";
import { PageContent, PageScrollArea } from "../../page-kit/page-wrappers";
import { PlainView } from "../../page-kit/plain-views";
import { PersistentPreviewContext } from "../../playback/player/persistent-preview";
import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { CollectionHeader } from "../../ui/collection-header";
import { Notice } from "../../ui/notice";
import { useStore } from "../../ui/store";
import { AddPlaylistTracksDialog } from "./add-tracks-dialog";
import { PlaylistDialog, type PlaylistQuestion } from "./playlist-dialog";
import { PLAYLIST_ACTION_CLASSES } from "./playlist-looks";
import { PlaylistPanel } from "./playlist-panel";
import { PlaylistSideList } from "./playlist-side-list";
import { type PlaylistsState, PlaylistsStore } from "./playlists-store";

export function PlaylistsPage() {
  const player = useContext(PersistentPreviewContext);
  const [store] = useState(() => new PlaylistsStore(player));
  const state = useStore(store.state);
  const [dialog, setDialog] = useState<PlaylistQuestion | "add" | null>(null);
  useEffect(() => {
    void store.refresh();
    return () => store.leave();
  }, [store]);

  const panel = useRef<HTMLDivElement>(null);
  function refresh() {
    // The button leaves with its error, and would take the keyboard's place along.
    panel.current?.focus({ preventScroll: true });
    void store.refresh();
  }

  const { playlist, busy } = state;
  const error = state.error ?? state.listError;
  const closeDialog = () => setDialog(null);
  return (
    <PageScrollArea className={THEME_AREA_CLASSES.playlists}>
      <PageContent className="gap-6">
        <CollectionHeader
          area="playlists"
          icon={PRODUCT_AREA_ICONS.playlists}
          label="Playlists"
          title="Find your flow."
          description="Collect Songs, Samples, Sound FX, and Tones into playlists for every mood."
          actionLabel="Create playlist"
          disabled={busy}
          onCreate={() => setDialog("create")}
        />
        <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-6 md:grid-cols-[13rem_minmax(0,1fr)] xl:grid-cols-[16rem_minmax(0,1fr)]">
          <PlaylistSideList {...state} onSelect={(id) => store.select(id)} />
          <div
            ref={panel}
            tabIndex={-1}
            className="surface flex min-h-96 flex-col rounded-panel outline-none"
          >
            {error && <ErrorBar error={error} busy={busy} onRefresh={refresh} />}
            {playlist ? (
              <PlaylistPanel {...state} playlist={playlist} store={store} onAsk={setDialog} />
            ) : (
              <NoPlaylist {...state} error={error} onCreate={() => setDialog("create")} />
            )}
          </div>
        </div>
      </PageContent>

      <PlaylistDialog
        question={dialog === "add" ? null : dialog}
        name={playlist?.name}
        busy={busy}
        error={error}
        onSubmit={(question, name) => store[question](name)}
        onClose={closeDialog}
      />
      {playlist && (
        <AddPlaylistTracksDialog
          open={dialog === "add"}
          playlist={playlist}
          busy={busy}
          onAdd={(trackIds) => store.saveTracks(trackIds)}
          onClose={closeDialog}
        />
      )}
    </PageScrollArea>
  );
}

/** Stays in view: the row whose move was refused may lie far down the list. */
function ErrorBar({ error, busy, onRefresh }: { error: string; busy: boolean; onRefresh(): void }) {
  return (
    <div className="sticky top-[calc(var(--titlebar-height)+0.5rem)] z-10 m-3 mb-0 rounded-lg bg-card">
      <Notice
        className="border border-error/25"
        action={
          <Button variant="outline" size="sm" disabled={busy} onClick={onRefresh}>
            Refresh
          </Button>
        }
      >
        {error}
      </Notice>
    </div>
  );
}

function NoPlaylist({
  error,
  loadingList,
  selectedId,
  onCreate,
}: PlaylistsState & { onCreate(): void }) {
  const awaitsOne = loadingList || selectedId !== null;
  const title = awaitsOne ? "Loading playlist…" : "Make room for your favorites";
  return (
    <div className={cn("flex flex-1", awaitsOne && !error && "animate-late")}>
      <PlainView
        icon={PRODUCT_AREA_ICONS.playlists}
        heading="h2"
        title={error ? "Playlist unavailable" : title}
        description={awaitsOne ? undefined : "Collect your tracks and listen in your own order."}
      >
        {!awaitsOne && (
          <Button className={PLAYLIST_ACTION_CLASSES} onClick={onCreate}>
            <Plus />
            Create playlist
          </Button>
        )}
      </PlainView>
    </div>
  );
}
