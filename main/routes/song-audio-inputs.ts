/*
 * Brings audio inputs for songs in, from a chosen file or a sample, and deletes them. For a file,
 * one request trades a selection token for the file's bytes and an import token in a header; the
 * next sends WAV audio with that import token, which yields the name it is stored under. Errors
 * from these routes end in the shared handler at the bottom.
 */
import { type NextFunction, type Request, type Response, Router } from "express";
import { hasExactKeys, isRfcUuid } from "../../shared/guards";
import { IMPORT_TOKEN_HEADER } from "../../shared/kinds/song-audio-inputs";
import { trackedAsyncHandler } from "../frame/api-activity";
import {
  consumeSongAudioImportTicket,
  openSongAudioInputSelection,
} from "../generated-audio/songs/audio-inputs/chosen-files";
import {
  invalidAudioInput,
  SongAudioInputError,
  wrongAudioInputSize,
} from "../generated-audio/songs/audio-inputs/input-errors";
import { deleteSongAudioInputIfUnreferenced } from "../generated-audio/songs/audio-inputs/input-removal";
import { importSampleAsSongAudioInput } from "../generated-audio/songs/audio-inputs/song-audio-input-from-sample";
import {
  loadSongAudioInput,
  SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES,
  storeSongAudioInput,
} from "../generated-audio/songs/audio-inputs/song-audio-inputs";
import { answerServiceError } from "./answer-service-error";
import { streamGeneratedArtifact } from "./generated-artifact-stream";

export const songAudioInputsRouter = Router();

songAudioInputsRouter.post(
  "/source",
  trackedAsyncHandler(async (request, response) => {
    const { selectionToken } = exactBody(request.body, "Song audio input source", [
      "selectionToken",
    ]);
    const { file, importToken } = openSongAudioInputSelection(selectionToken);
    // Set before the stream starts, since headers can't be changed once the body is on its way.
    response.setHeader(IMPORT_TOKEN_HEADER, importToken);
    await streamGeneratedArtifact(response, file, {
      contentType: "application/octet-stream",
      cacheControl: "private, no-store",
      notFoundMessage: "Song audio input selection is no longer available",
    });
  }),
);

songAudioInputsRouter.post(
  "/from-sample",
  trackedAsyncHandler(async (request, response) => {
    const body = exactBody(request.body, "Sample audio input", ["sampleProjectId", "variationId"]);
    const audioInput = await importSampleAsSongAudioInput(
      uuid("sampleProjectId", body.sampleProjectId),
      uuid("variationId", body.variationId),
    );
    response.status(201).json({ audioInput });
  }),
);

songAudioInputsRouter.post(
  "/",
  readWaveChunks,
  trackedAsyncHandler(async (request, response) => {
    // Uses up the import token before the body is judged, so an upload of the wrong type spends it
    // too. An upload that is too large doesn't get this far.
    const displayName = consumeSongAudioImportTicket(request.get(IMPORT_TOKEN_HEADER));
    const chunks: Buffer[] | undefined = response.locals.waveChunks;
    // Undefined means that the type wasn't audio/wav. An empty upload gives an empty list instead,
    // which is left to storeSongAudioInput to judge.
    if (!chunks) {
      throw invalidAudioInput("Song audio input upload must be an audio/wav body.", 415);
    }
    response.status(201).json({ audioInput: await storeSongAudioInput(chunks, displayName) });
  }),
);

songAudioInputsRouter.delete(
  "/:audioInputId",
  trackedAsyncHandler(async (request, response) => {
    const id = uuid("Song audio input ID", request.params.audioInputId);
    // A false from the removal is a conflict only if the input can still be loaded. An id that
    // loads nothing is answered as deleted.
    if (!(await deleteSongAudioInputIfUnreferenced(id)) && (await loadSongAudioInput(id))) {
      throw new SongAudioInputError(409, "This audio input is still in use.", "audio_input_in_use");
    }
    response.json({ deleted: true });
  }),
);

songAudioInputsRouter.use(answerServiceError);

/**
 * Not `express.raw`: joining the chunks of a long sound holds up the whole host. An upload that
 * breaks off never ends, and nobody is left to answer.
 */
function readWaveChunks(request: Request, response: Response, next: NextFunction) {
  if (!request.is("audio/wav")) return next();
  const chunks: Buffer[] = [];
  let byteLength = 0;
  const isTooLarge = () => byteLength > SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES;
  // Counting goes on past the limit while the chunks are dropped, so the memory held stays bounded
  // and the request is read to its end before the 413.
  request.on("data", (chunk: Buffer) => {
    byteLength += chunk.length;
    if (!isTooLarge()) chunks.push(chunk);
  });
  request.on("end", () => {
    // Hands the chunks to the route handler through the response's locals. When next gets an
    // error, Express skips that handler.
    response.locals.waveChunks = chunks;
    next(isTooLarge() ? wrongAudioInputSize(413) : undefined);
  });
}

function exactBody(body: unknown, subject: string, fields: string[]) {
  // The refusal reads, for example, "Sample audio input request must contain only sampleProjectId
  // and variationId".
  if (hasExactKeys(body, fields)) return body;
  throw invalidAudioInput(`${subject} request must contain only ${fields.join(" and ")}`);
}

function uuid(field: string, value: unknown) {
  if (isRfcUuid(value)) return value;
  throw invalidAudioInput(`${field} must be a UUID`);
}
