import express, { type RequestHandler } from "express";
import { sendError } from "./http-errors";

const MAX_BODY_BYTES = 1024 * 1024;

// Read as text, because Express's own JSON reader makes `{}` of an empty body, and some routes
// must tell the two apart.
const readText = express.text({ type: "application/json", limit: MAX_BODY_BYTES });

/** Parses a JSON body. An empty one is absent, and other content types stay unread. */
export const readJsonBody: RequestHandler = (request, response, next) => {
  readText(request, response, (error?: unknown) => {
    if (error) return next(error);
    try {
      request.body = request.body ? JSON.parse(request.body) : undefined;
    } catch {
      return sendError(response, 400, { error: "Malformed JSON request body", code: "validation" });
    }
    next();
  });
};
