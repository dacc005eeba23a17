import type { ServiceError } from "../frame/service-error";

/** The words from which every sentence and error code about a kind is made. */
export interface KindTexts {
  /** One project at the start of a sentence: "Sound FX project not found." */
  subject: string;
  /** One project inside a sentence: "… before deleting Sound FX projects." */
  item: string;
  /** Before another noun: "Stop active Sound FX work …" */
  noun: string;
  /** Inside error codes: `sound_fx_not_found`. */
  code: string;
  ProjectError: typeof ServiceError;

  // Where a kind words a sentence in its own way.
  /** "Stored … path is invalid." */
  storedAudio?: string;
  /** "Stored … must be regular files." */
  storedArtifacts?: string;
  titleIsNoText?(): Error;
  /** "variationId must be …", said of a value that is no text. */
  variationIdType?: string;
}

export function projectNotFound({ subject, code, ProjectError }: KindTexts) {
  return new ProjectError(404, `${subject} not found.`, `${code}_not_found`);
}

export function variationNotFound({ ProjectError }: KindTexts) {
  return new ProjectError(404, "Variation not found.", "variation_not_found");
}
