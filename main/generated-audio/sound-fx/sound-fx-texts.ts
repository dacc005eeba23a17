import { ServiceError } from "../../frame/service-error";
import type { KindTexts } from "../kind-texts";

export class SoundFxProjectError extends ServiceError {
  override name = "SoundFxProjectError";
}

export const SOUND_FX_TEXTS: KindTexts = {
  subject: "Sound FX project",
  item: "Sound FX project",
  noun: "Sound FX",
  code: "sound_fx",
  ProjectError: SoundFxProjectError,
};
