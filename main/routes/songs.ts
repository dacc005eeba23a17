/*
 * Puts together the HTTP routes for songs. Audio inputs and the option list have fixed paths; the
 * remaining requests go to the generated-audio router, set up with the song kind, its presets and
 * a start function that turns a request body into workflow input.
 */
import { Router } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";
import { songOptions } from "../generated-audio/songs/catalog/song-options";
import { songPresetStore } from "../generated-audio/songs/song-presets";
import { SONG_KIND } from "../generated-audio/songs/song-projects";
import { startSongWorkflow } from "../generated-audio/songs/song-workflow";
import { createGeneratedAudioRouter } from "./generated-audio-router";
import { songAudioInputsRouter } from "./song-audio-inputs";
import { songWorkflowInputFromBody } from "./song-request";

// The fixed paths stand before the routes that would read them as a song's id.
export const songsRouter = Router()
  .use("/audio-inputs", songAudioInputsRouter)
  .get(
    "/options",
    trackedAsyncHandler(async (_request, response) => {
      response.json(songOptions());
    }),
  )
  .use(
    createGeneratedAudioRouter({
      kind: SONG_KIND,
      presets: songPresetStore,
      // A start without a project id passes true as the second argument, so the body is read
      // differently from one for an existing project.
      start: (body, projectId) =>
        startSongWorkflow({
          projectId,
          workflow: songWorkflowInputFromBody(body, projectId === undefined),
        }),
    }),
  );
