/*
 * Refuses with a 400 a route id that is not an RFC UUID.
 */
import { isRfcUuid } from "../../shared/guards";
import { ServiceError } from "../frame/service-error";

export function parseRouteId(value: unknown) {
  if (!isRfcUuid(value)) throw new ServiceError(400, "Route identifier is invalid.", "invalid_id");
  return value;
}
