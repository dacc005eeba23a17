/*
 * Exposes an update controller over HTTP: one route reads its snapshot, the others begin an action
 * and answer 202 with the state just after it began. Progress and later failures are seen by
 * reading the snapshot again.
 */
import { type RequestHandler, type Response, Router } from "express";
import { updateCanCheck } from "../../shared/updates";
import { ServiceError } from "../frame/service-error";
import { UpdateActionError, type UpdateController } from "../services/updates/update-controller";
import { answerServiceError } from "./answer-service-error";
import { bodyShapes } from "./body-shapes";

const { emptyBody } = bodyShapes((message) => new ServiceError(400, message, "validation"));

export function createUpdatesRouter(updater: UpdateController): Router {
  /** Starts the work, and answers without waiting for it. */
  function action(begin: (response: Response) => void): RequestHandler {
    return ({ body }, response) => {
      // The body is checked first, so a refused request starts nothing. If begin throws, the 202
      // is skipped and the error handler answers.
      emptyBody(body, "Update actions do not accept parameters.");
      begin(response);
      response.status(202).json(updater.snapshot());
    };
  }

  function check() {
    if (!updateCanCheck(updater.snapshot()))
      throw new UpdateActionError("Updates cannot be checked in the current state.");
    // The state records the outcome.
    updater.check().catch(() => {});
  }

  /** The page must show "installing" before it is asked whether it may be left. */
  function install(response: Response) {
    updater.reserveInstall();
    // Approval waits until the answer has been fully written. If the connection closes earlier,
    // the page may not have seen "installing", so the reservation is given up.
    response.once("close", () => {
      if (response.writableFinished) setImmediate(() => void updater.approveInstall());
      else updater.cancelInstallReservation();
    });
  }

  return Router()
    .get("/", (_request, response) => void response.json(updater.snapshot()))
    .post("/check", action(check))
    .post(
      "/download",
      action(() => updater.download()),
    )
    .post(
      "/cancel",
      action(() => updater.cancel()),
    )
    .post("/install", action(install))
    .use(answerServiceError);
}
