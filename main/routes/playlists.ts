/*
 * Serves playlists as JSON. The handlers pass ids, queries and bodies on as they came, so checks
 * and errors belong to the playlist functions they call. After a rename or a track save the
 * playlist is read again, and that reading is the answer.
 */
import { Router } from "express";
import { listPlaylistAudio } from "../collections/playlists/playlist-audio";
import {
  createPlaylist,
  deletePlaylist,
  getPlaylist,
  listPlaylists,
  renamePlaylist,
  setPlaylistTracks,
} from "../collections/playlists/playlists";
import { trackedAsyncHandler } from "../frame/api-activity";
import { answerServiceError } from "./answer-service-error";

export const playlistsRouter = Router();

// Has to stay ahead of `GET /:id`, which would otherwise take "audio" for a playlist id.
playlistsRouter.get(
  "/audio",
  trackedAsyncHandler(async ({ query }, response) => {
    response.json({ tracks: await listPlaylistAudio(query.search, query.type) });
  }),
);

playlistsRouter.get(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json({ playlists: await listPlaylists() });
  }),
);

playlistsRouter.post(
  "/",
  trackedAsyncHandler(async ({ body }, response) => {
    response.status(201).json({ playlist: await createPlaylist(body) });
  }),
);

playlistsRouter.get(
  "/:id",
  trackedAsyncHandler(async ({ params }, response) => {
    response.json({ playlist: await getPlaylist(params.id) });
  }),
);

playlistsRouter.put(
  "/:id",
  trackedAsyncHandler(async ({ params, body }, response) => {
    await renamePlaylist(params.id, body);
    response.json({ playlist: await getPlaylist(params.id) });
  }),
);

playlistsRouter.put(
  "/:id/tracks",
  trackedAsyncHandler(async ({ params, body }, response) => {
    // Saving and reading are separate steps, so a change that lands between them can show in the
    // answer.
    await setPlaylistTracks(params.id, body);
    response.json({ playlist: await getPlaylist(params.id) });
  }),
);

playlistsRouter.delete(
  "/:id",
  trackedAsyncHandler(async ({ params }, response) => {
    await deletePlaylist(params.id);
    response.json({ deleted: true });
  }),
);

// Express passes an error only to handlers registered later, so this stays below the routes.
playlistsRouter.use(answerServiceError);
