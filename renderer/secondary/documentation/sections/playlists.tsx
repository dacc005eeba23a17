import { MAX_PLAYLIST_SEARCH_ITEMS, MAX_PLAYLIST_TRACKS } from "../../../../shared/playlists";
import { Lead } from "../blocks";

export function PlaylistsSection() {
  return (
    <>
      <Lead>A playlist gathers finished audio of any kind into an order of your own.</Lead>

      <h2>Creating and organising</h2>
      <p>
        On Playlists, choose “Create playlist” and give it a name. Your playlists are listed beside
        the open one, with a search field above them.
      </p>

      <h2>Adding tracks and variations</h2>
      <p>
        “Add tracks” lists your completed Songs, Samples, Sound FX and Tones. Tick one for its
        official variation, or unfold it to choose others.
      </p>
      <p>
        At most {MAX_PLAYLIST_SEARCH_ITEMS} matching tracks are listed, so search or filter to find
        more. A playlist holds up to {MAX_PLAYLIST_TRACKS} variations, each of them once.
      </p>

      <h2>Order and playback</h2>
      <p>
        Drag a track to its place, or use “Move up” and “Move down” in its menu. By keyboard, go to
        its handle, press Space, move it with the arrow keys, and press Space again.
      </p>
      <p>
        “Play all” plays the trimmed tracks in order, and goes on while you browse other libraries.
      </p>

      <h2>Downloading a playlist</h2>
      <p>
        “Download ZIP…” in the playlist’s menu saves the trimmed tracks as numbered WAV files, such
        as “01 - Track title.wav”. Beside them is an .m3u8 list in UTF-8, which plays them in order.
      </p>

      <h2>Renaming and removing</h2>
      <p>
        “Rename” and “Delete playlist” are in the same menu. Deleting a playlist, or removing a
        track from it, leaves the audio in its library.
      </p>
    </>
  );
}
