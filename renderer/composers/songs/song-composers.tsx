import type { ComposerProps } from "../use-composer";
import { SongComposer } from "./song-composer";
import { SongQuickComposer } from "./song-quick-composer";

/** The other kinds lay one form out in two ways. A song has two forms. */
export function PresentedSongComposer(props: ComposerProps<"song">) {
  return props.presentation === "editor" ? (
    <SongComposer {...props} />
  ) : (
    <SongQuickComposer {...props} />
  );
}
