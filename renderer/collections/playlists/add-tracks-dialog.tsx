import { useEffect, useMemo, useRef, useState } from "react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import {
  MAX_PLAYLIST_TEXT_LENGTH,
  MAX_PLAYLIST_TRACKS,
  type Playlist,
} from "../../../shared/playlists";
import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../ui/dialog";
import { Notice } from "../../ui/notice";
import { SearchInput } from "../../ui/search-input";
import { COLLECTED_KINDS, KIND_PLURAL_LABELS } from "../collected-kinds";
import { counted } from "../counted";
import { ItemGroupRow } from "./item-group-row";
import { PLAYLIST_ACTION_CLASSES } from "./playlist-looks";
import { groupPlaylistAudioByItem, type ItemGroup } from "./playlist-tracks";
import { searchPlaylistAudioRequest } from "./playlists-client";

interface AddTracksProps {
  playlist: Playlist;
  busy: boolean;
  /** Gets the whole new list, and answers whether it was saved. */
  onAdd(trackIds: string[]): Promise<boolean>;
  onClose(): void;
}

const TYPING_PAUSE_MS = 150;

export function AddPlaylistTracksDialog({ open, ...form }: AddTracksProps & { open: boolean }) {
  return (
    <Dialog open={open} onOpenChange={() => form.busy || form.onClose()}>
      <DialogContent
        className={cn(THEME_AREA_CLASSES.playlists, "flex h-168 max-w-xl flex-col gap-4")}
      >
        <DialogHeader>
          <DialogTitle>Add tracks</DialogTitle>
          <DialogDescription>
            Choose completed variations from Songs, Samples, Sound FX, and Tones.
          </DialogDescription>
        </DialogHeader>
        <TrackPicker {...form} />
      </DialogContent>
    </Dialog>
  );
}

/** Lives only while the dialog is open, so every opening starts empty. */
function TrackPicker({ playlist, busy, onAdd, onClose }: AddTracksProps) {
  const [search, setSearch] = useState("");
  const [kind, setKind] = useState<GeneratedAudioProjectKind | null>(null);
  const { groups, loading, error, setError } = useAudioSearch(search, kind);
  /** In the order of ticking. */
  const [selected, setSelected] = useState<string[]>([]);
  const [expanded, setExpanded] = useState<string[]>([]);
  const existing = useMemo(() => new Set(playlist.tracks.map(({ id }) => id)), [playlist]);

  async function add() {
    if (await onAdd([...new Set([...existing, ...selected])])) onClose();
    else
      setError("Could not add tracks. Close this dialog and refresh the playlist, then try again.");
  }

  return (
    <>
      <SearchInput
        aria-label="Search tracks"
        placeholder="Search tracks…"
        maxLength={MAX_PLAYLIST_TEXT_LENGTH}
        disabled={busy}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <fieldset aria-label="Track type" disabled={busy} className="-my-1 flex flex-wrap gap-1">
        {[null, ...COLLECTED_KINDS].map((choice) => (
          <Button
            key={choice ?? "all"}
            variant={choice === kind ? "secondary" : "ghost"}
            size="sm"
            aria-pressed={choice === kind}
            onClick={() => setKind(choice)}
            className="not-aria-pressed:text-muted-foreground"
          >
            {choice ? KIND_PLURAL_LABELS[choice] : "All"}
          </Button>
        ))}
      </fieldset>
      <div aria-busy={loading} className="min-h-28 flex-1 overflow-y-auto rounded-lg border">
        {!groups?.length && (groups || loading) && (
          <p role="status" className="help-text grid h-full animate-fade-in place-items-center">
            {groups ? "No completed tracks found." : "Loading tracks…"}
          </p>
        )}
        <ul className="divide-y">
          {groups?.map((group) => (
            <ItemGroupRow
              key={group.id}
              group={group}
              existing={existing}
              selected={selected}
              disabled={busy}
              unfolded={expanded.includes(group.id)}
              onTick={(jobId) => setSelected((ids) => toggled(ids, jobId))}
              onFold={() => setExpanded((ids) => toggled(ids, group.id))}
            />
          ))}
        </ul>
      </div>
      {error && <Notice>{error}</Notice>}
      <DialogFooter className="static shadow-none">
        <p className="mr-auto flex-1 basis-48 text-balance text-muted-foreground text-xs">
          Showing up to 100 matching tracks. Search or filter to find more.
        </p>
        <DialogClose asChild>
          <Button variant="outline" disabled={busy}>
            Cancel
          </Button>
        </DialogClose>
        <Button
          busy={busy}
          disabled={selected.length === 0 || existing.size + selected.length > MAX_PLAYLIST_TRACKS}
          onClick={add}
          className={PLAYLIST_ACTION_CLASSES}
        >
          Add {selected.length > 0 ? counted(selected.length, "track") : "tracks"}
        </Button>
      </DialogFooter>
    </>
  );
}

/** The last results stay while the next are on their way, and when those fail. */
function useAudioSearch(search: string, kind: GeneratedAudioProjectKind | null) {
  const [groups, setGroups] = useState<ItemGroup[] | null>(null);
  const [loading, setLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);
  const lastSearch = useRef("");

  useEffect(() => {
    let isLatest = true;
    async function run() {
      const answer = await searchPlaylistAudioRequest(search, kind).catch(() => null);
      if (!isLatest) return;
      if (answer) setGroups(groupPlaylistAudioByItem(answer.tracks));
      else setError("Could not load tracks. Try searching again.");
      setLoading(false);
    }
    setError(null);
    setLoading(true);
    const timer = setTimeout(run, search === lastSearch.current ? 0 : TYPING_PAUSE_MS);
    lastSearch.current = search;
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [search, kind]);

  return { groups, loading, error, setError };
}

function toggled(ids: string[], id: string) {
  return ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
}
