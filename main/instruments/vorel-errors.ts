import { isRfcUuid } from "../../shared/guards";
import { ServiceError } from "../frame/service-error";

export class VorelError extends ServiceError {
  override name = "VorelError";
}

export function invalidVorelRequest(message: string) {
  return new VorelError(400, message, "validation");
}

export function parseVorelSessionId(value: unknown): string {
  if (isRfcUuid(value)) return value.toLowerCase();
  throw invalidVorelRequest("sessionId must be an RFC UUID");
}
