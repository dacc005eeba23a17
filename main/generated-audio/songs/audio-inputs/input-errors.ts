import { ServiceError } from "../../../frame/service-error";

export class SongAudioInputError extends ServiceError {
  override name = "SongAudioInputError";
}

export function invalidAudioInput(message: string, status = 400) {
  return new SongAudioInputError(status, message, "song_audio_input_invalid");
}

export function audioInputNotFound(message = "Song audio input was not found.") {
  return new SongAudioInputError(404, message, "song_audio_input_missing");
}

export function noRoomForAudioInput() {
  const message =
    "Not enough free disk space to import this audio. Free up space on this Mac and try again.";
  return new SongAudioInputError(507, message, "insufficient_disk_space");
}

export function wrongAudioInputSize(status?: number) {
  return invalidAudioInput("Song audio input must be between 1 byte and 72 MiB.", status);
}
