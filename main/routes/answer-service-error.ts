import type { ErrorRequestHandler } from "express";
import { sendError } from "../frame/http-errors";
import { ServiceError } from "../frame/service-error";

/** A router's last handler: answers the failures that are meant for the user. */
export const answerServiceError: ErrorRequestHandler = (error, _request, response, next) => {
  if (!(error instanceof ServiceError) || response.headersSent) return next(error);
  sendError(response, error.status, { error: error.message, code: error.code });
};
