import { Router } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";
import { listSongProjects } from "../generated-audio/songs/song-projects";

export const songsRouter = Router().get(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json({ songs: await listSongProjects() });
  }),
);
