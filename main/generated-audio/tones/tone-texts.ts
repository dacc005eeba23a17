import { ServiceError } from "../../frame/service-error";
import type { KindTexts } from "../kind-texts";

export class ToneProjectError extends ServiceError {
  override name = "ToneProjectError";
}

export const TONE_TEXTS: KindTexts = {
  subject: "Tone",
  item: "tone",
  noun: "tone",
  code: "tone",
  ProjectError: ToneProjectError,
};
