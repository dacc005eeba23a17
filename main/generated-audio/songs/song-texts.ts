import { InvalidRequestError } from "../../../shared/errors";
import { ServiceError } from "../../frame/service-error";
import type { KindTexts } from "../kind-texts";

export class SongProjectError extends ServiceError {
  override name = "SongProjectError";
}

export const SONG_TEXTS: KindTexts = {
  subject: "Song",
  item: "song",
  noun: "song",
  code: "song",
  ProjectError: SongProjectError,
  storedAudio: "generated audio",
  storedArtifacts: "song artifacts",
  titleIsNoText: () => new InvalidRequestError("title must be a string"),
  variationIdType: "a valid UUID",
};
