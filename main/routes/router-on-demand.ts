import { Router } from "express";
import { answerServiceError } from "./answer-service-error";

/** A router that is made at its first request. */
export function routerOnDemand(create: () => Promise<Router>) {
  let router: Promise<Router> | undefined;
  return Router()
    .use(async (request, response, next) => {
      router ??= create();
      (await router)(request, response, next);
    })
    .use(answerServiceError);
}
