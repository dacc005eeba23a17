import type { ErrorRequestHandler, RequestHandler, Response } from "express";
import type { ApiErrorBody } from "../../shared/api";
import { reportDiagnosticError } from "./diagnostics";

export function sendError(response: Response, status: number, body: ApiErrorBody) {
  // A second status line can't be written, and a half answer must not look like a whole one.
  if (response.headersSent) response.destroy();
  else response.status(status).type("json").json(body);
}

/** Logs the failure, and tells the page no more of it than the id of that log record. */
export function sendInternalError(response: Response, scope: string, error: unknown) {
  const diagnosticId = reportDiagnosticError(scope, error);
  sendError(response, 500, { error: "An internal application error occurred.", diagnosticId });
}

export function sendShuttingDown(response: Response) {
  if (!response.headersSent) response.setHeader("Connection", "close");
  sendError(response, 503, { error: "Tolmira is shutting down" });
}

export const answerRouteNotFound: RequestHandler = (_request, response) => {
  sendError(response, 404, { error: "API route not found" });
};

export const answerUnexpectedError: ErrorRequestHandler = (error, _request, response, _next) => {
  sendInternalError(response, "Local API request failed", error);
};
