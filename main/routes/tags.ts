/*
 * Builds a router that creates, lists, reads and deletes tags through whichever tag service it is
 * given, and exports one for the sample tags. Ids pass through parseTagId, which by default
 * returns them unchanged, before they reach the service.
 */
import { Router } from "express";
import { trackedAsyncHandler } from "../frame/api-activity";
import { sampleTags, type TagService } from "../generated-audio/tags";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";

export const tagsRouter = createTagVocabularyRouter(sampleTags);

/** The tags of one library. Giving one to a project is a route of that project. */
export function createTagVocabularyRouter(tags: TagService, parseTagId = (id: unknown) => id) {
  const router = Router();

  router.post(
    "/",
    trackedAsyncHandler(async (request, response) => {
      response.status(201).json({ tag: await tags.create(requestObjectBody(request.body).name) });
    }),
  );

  router.get(
    "/",
    trackedAsyncHandler(async (_request, response) => {
      response.json({ tags: await tags.list() });
    }),
  );

  router.get(
    "/:tagId",
    trackedAsyncHandler(async (request, response) => {
      response.json({ tag: await tags.get(parseTagId(request.params.tagId)) });
    }),
  );

  router.delete(
    "/:tagId",
    trackedAsyncHandler(async (request, response) => {
      // The service's result is spread last, so a deleted key in it would replace the true.
      response.json({ deleted: true, ...(await tags.delete(parseTagId(request.params.tagId))) });
    }),
  );

  // Express hands errors only to handlers registered later, so this one must follow the routes.
  return router.use(answerServiceError);
}
