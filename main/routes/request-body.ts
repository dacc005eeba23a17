import { isRecord } from "../../shared/guards";

/** The body as an object. Any other body has no fields, so the route's own refusal names one. */
export function requestObjectBody(body: unknown): Record<string, unknown> {
  return isRecord(body) ? body : {};
}
