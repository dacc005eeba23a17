/*
 * Puts off building an Express router until a request needs it. Requests that come in while it is
 * being built share one promise, so create isn't run twice for them.
 */
import type { RequestHandler, Router } from "express";
import { answerServiceError } from "./answer-service-error";

/** A router that is made at its first request. */
export function routerOnDemand(create: () => Promise<Router>): RequestHandler {
  let creation: Promise<Router> | undefined;
  let router: Router | undefined;
  return (request, response, next) => {
    if (router) return router(request, response, next);
    creation ??= create();
    creation.then(
      (created) => {
        router = created;
        router(request, response, next);
      },
      (error) => answerServiceError(error, request, response, next),
    );
  };
}
