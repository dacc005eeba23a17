import { isGeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { isIntegerBetween, isRecord, isUuid } from "../../../shared/guards";
import { MAX_PLAYLIST_TEXT_LENGTH, MAX_PLAYLIST_TRACKS } from "../../../shared/playlists";
import { ServiceError } from "../../frame/service-error";

/** Answered without a code. */
export class PlaylistError extends ServiceError {
  override name = "PlaylistError";
}

export function parsePlaylistId(value: unknown) {
  return isUuid(value) ? value.toLowerCase() : refuse();
}

export function parsePlaylistName(body: unknown) {
  const { name } = withOnly(body, ["name"]);
  return (typeof name === "string" && parseText(name.trim())) || refuse();
}

export function parseTrackList(body: unknown) {
  const { revision, trackIds } = withOnly(body, ["revision", "trackIds"]);
  if (!isIntegerBetween(revision, 0)) refuse();
  if (!Array.isArray(trackIds) || trackIds.length > MAX_PLAYLIST_TRACKS) refuse();
  const ids = trackIds.map(parsePlaylistId);
  return new Set(ids).size === ids.length ? { revision, trackIds: ids } : refuse();
}

export function parseAudioSearch(search: unknown = "", type?: unknown) {
  if (type !== undefined && !isGeneratedAudioProjectKind(type)) refuse();
  return { text: parseText(search), kind: type };
}

/** The database can't hold U+0000. */
function parseText(value: unknown) {
  if (typeof value !== "string" || value.includes("\0")) refuse();
  return value.length <= MAX_PLAYLIST_TEXT_LENGTH ? value : refuse();
}

function withOnly(body: unknown, fields: string[]) {
  return isRecord(body) && Object.keys(body).every((key) => fields.includes(key)) ? body : refuse();
}

function refuse(): never {
  throw new PlaylistError(400, "Invalid playlist request.");
}
