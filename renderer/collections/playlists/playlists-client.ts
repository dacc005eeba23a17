import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import type { Playlist, PlaylistAudio, PlaylistSummary } from "../../../shared/playlists";
import { apiDelete, apiGet, apiPost, apiPut, asSeen } from "../../api/api-client";

type PlaylistAnswer = { playlist: Playlist };

const ROOT = "/api/playlists";
const path = (id: string) => `${ROOT}/${encodeURIComponent(id)}`;

export function listPlaylistsRequest() {
  return apiGet<{ playlists: PlaylistSummary[] }>(ROOT);
}

export function getPlaylistRequest(id: string) {
  return apiGet<PlaylistAnswer>(path(id));
}

export function createPlaylistRequest(name: string) {
  return apiPost<PlaylistAnswer>(ROOT, asSeen({ name }));
}

export function renamePlaylistRequest(id: string, name: string) {
  return apiPut<PlaylistAnswer>(path(id), asSeen({ name }));
}

export async function deletePlaylistRequest(id: string) {
  await apiDelete(path(id));
}

export function savePlaylistTracksRequest({ id, revision }: PlaylistSummary, trackIds: string[]) {
  return apiPut<PlaylistAnswer>(`${path(id)}/tracks`, { trackIds, revision });
}

export function searchPlaylistAudioRequest(search: string, kind: GeneratedAudioProjectKind | null) {
  const query = new URLSearchParams({ search, ...(kind && { type: kind }) });
  return apiGet<{ tracks: PlaylistAudio[] }>(`${ROOT}/audio?${query}`);
}
