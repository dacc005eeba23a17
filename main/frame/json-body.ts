import express, { type Request, type RequestHandler } from "express";
import { sendError } from "./http-errors";

const MAX_BODY_BYTES = 1024 * 1024;
const BYTE_ORDER_MARK = /^\ufeff/;

// Read as text, because Express's own JSON reader makes `{}` of an empty body, and some routes
// must tell the two apart.
const readText = express.text({ type: "application/json", limit: MAX_BODY_BYTES });

/** Parses a JSON body. An empty one is absent, and other content types stay unread. */
export const readJsonBody: RequestHandler = (request, response, next) => {
  const read = isPlainJson(request) ? readPlainText : readText;
  read(request, response, (error?: unknown) => {
    if (error) return next(error);
    try {
      request.body = request.body ? JSON.parse(request.body) : undefined;
    } catch {
      return sendError(response, 400, { error: "Malformed JSON request body", code: "validation" });
    }
    next();
  });
};

/** What our pages send: UTF-8, not compressed, and of a length that is known and allowed. */
function isPlainJson({ headers }: Request) {
  return (
    Number(headers["content-length"]) <= MAX_BODY_BYTES &&
    headers["content-type"] === "application/json" &&
    headers["content-encoding"] === undefined
  );
}

/** A played note comes this way, and shouldn't wait for a choice among types and decoders. */
const readPlainText: RequestHandler = (request, _response, next) => {
  const chunks: Buffer[] = [];
  request.on("data", (chunk: Buffer) => chunks.push(chunk));
  request.on("end", () => {
    request.body = Buffer.concat(chunks).toString().replace(BYTE_ORDER_MARK, "");
    next();
  });
};
