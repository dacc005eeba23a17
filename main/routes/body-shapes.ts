/*
 * Makes checks of a request body's fields. Each area passes its own error factory once, and each
 * check takes the message for its refusal.
 */
import { hasExactKeys, isRecord } from "../../shared/guards";

/** Checks of a body's set of fields, which refuse with an area's own error. */
export function bodyShapes(refusal: (message: string) => Error) {
  return {
    exactBody(body: unknown, fields: readonly string[], message: string) {
      if (!hasExactKeys(body, fields)) throw refusal(message);
      return body;
    },

    nonEmptyAllowedBody(body: unknown, allowed: readonly string[], message: string) {
      if (!isRecord(body)) throw refusal(message);
      const fields = Object.keys(body);
      // An unknown field refuses the whole body, even beside allowed ones. Values are not looked
      // at.
      if (fields.length === 0 || fields.some((field) => !allowed.includes(field)))
        throw refusal(message);
      return body;
    },

    emptyBody(body: unknown, message: string) {
      // Both an absent body and `{}` count as empty, but null does not pass as absent.
      if (body !== undefined && !hasExactKeys(body, [])) throw refusal(message);
    },
  };
}
