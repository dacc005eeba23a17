import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import type { RequestHandler } from "express";
import { API_AUTH_HEADER } from "../../shared/api";
import { sendError } from "./http-errors";

const token = randomBytes(32).toString("hex");
const tokenDigest = digest(token);

/** The access token of this launch. It is never written to a file. */
export function getServerAuth(): string {
  return token;
}

export const requireServerAuth: RequestHandler = (request, response, next) => {
  if (serverAuthMatches(request.get(API_AUTH_HEADER) ?? "")) next();
  else sendError(response, 401, { error: "Unauthorized" });
};

// Digests have one length, so the time taken tells nothing of how much of a guess was right.
function serverAuthMatches(presented: string) {
  return timingSafeEqual(digest(presented), tokenDigest);
}

function digest(text: string) {
  return createHash("sha256").update(text).digest();
}
