import type { Playlist, PlaylistAudio } from "../../../shared/playlists";
import { formatPlaybackTime } from "../../playback/cards/playback-time";

export function availablePlaylistAudio({ tracks }: Playlist) {
  return tracks.flatMap((track) => track.audio ?? []);
}

/** The trimmed lengths together, rounded once. */
export function formatTracksDuration(tracks: PlaylistAudio[]) {
  const seconds = tracks.reduce(
    (sum, { trim, sourceSampleRateHz }) =>
      sum + (trim.endFrame - trim.startFrame) / sourceSampleRateHz,
    0,
  );
  return formatPlaybackTime(Math.round(seconds));
}

/** Puts `id` at the place that `targetId` had. The same list when there is nothing to move. */
export function moveTrackId(ids: string[], id: string, targetId: string | undefined) {
  const [from, to] = [ids.indexOf(id), ids.indexOf(targetId ?? "")];
  if (from < 0 || to < 0 || from === to) return ids;
  return ids.toSpliced(from, 1).toSpliced(to, 0, id);
}

export type ItemGroup = ReturnType<typeof groupPlaylistAudioByItem>[number];

/** In the order in which the items first appear. */
export function groupPlaylistAudioByItem(results: PlaylistAudio[]) {
  const groups = new Map<string, [PlaylistAudio, ...PlaylistAudio[]]>();
  for (const audio of results) {
    const id = `${audio.projectKind}:${audio.projectId}`;
    const group = groups.get(id);
    if (group) group.push(audio);
    else groups.set(id, [audio]);
  }
  return [...groups].map(([id, takes]) => ({
    id,
    title: takes[0].title,
    projectKind: takes[0].projectKind,
    variations: takes.toSorted((a, b) => a.ordinal - b.ordinal),
  }));
}
