/*
 * Puts the finite inference service and its jobs behind an Express router: service status,
 * starting, listing, reading, cancelling, retrying and deleting jobs, and streaming their audio.
 * Handlers parse the request first or check the live reservation first, then hand over to the
 * inference modules and answer with a public form of the job. They refuse by throwing typed
 * errors, which the two error handlers at the end of the router turn into responses. The status
 * routes differ: they answer an unreachable service themselves. Starting and retrying are refused
 * while live inference holds the reservation.
 */
import { type ErrorRequestHandler, type Response, Router } from "express";
import { InvalidRequestError } from "../../shared/errors";
import type { InferenceServiceStatus, SidecarHealth } from "../../shared/inference";
import { trackedAsyncHandler } from "../frame/api-activity";
import { sendError } from "../frame/http-errors";
import { shownStatus } from "../generated-audio/project-views";
import { deleteGeneratedAudio, openJobAudioFile } from "../inference/artifacts/job-audio";
import { cancelInferenceJob } from "../inference/cancellation";
import {
  getInferenceQueueStatus,
  recoverInferenceQueue,
  startedEngine,
  verifyInferenceService,
} from "../inference/generate-service";
import {
  CompletedAudioNotFoundError,
  InferenceServiceUnavailableError,
  LiveInferenceBusyError,
  ModelNotInstalledError,
  UnknownModelError,
} from "../inference/inference-errors";
import { isLiveInferenceReserved } from "../inference/inference-lease";
import type { InferenceJob } from "../inference/jobs/inference-job";
import {
  getInferenceJob,
  listInferenceJobs,
  requireInferenceJob,
  selectAudioJobs,
} from "../inference/jobs/job-store";
import { toPublicInferenceJob } from "../inference/jobs/public-job";
import { retryInferenceJobAsNew } from "../inference/retry";
import { startGenerateJob, startQwenJob } from "../inference/standalone-jobs";
import { answerServiceError } from "./answer-service-error";
import { streamGeneratedArtifact } from "./generated-artifact-stream";
import { parseJobSelection, parseQwenRequest, parseStableAudioRequest } from "./inference-requests";
import { requestObjectBody } from "./request-body";
import { parseRouteId } from "./route-identifier";

export const inferenceRouter = Router();

// Every fixed path must stand before the `/:jobId` routes.

inferenceRouter.get(
  "/status",
  trackedAsyncHandler((_request, response) => answerStatus(response, verifyInferenceService)),
);

// Answers in the same form as `/status`, but forces a recovery of the queue first. The recovery is
// passed as a function, so it doesn't begin when a live session makes answerStatus refuse.
inferenceRouter.post(
  "/status/retry",
  trackedAsyncHandler((_request, response) =>
    answerStatus(response, () => recoverInferenceQueue({ force: true })),
  ),
);

inferenceRouter.get(
  "/",
  trackedAsyncHandler(async (request, response) => {
    const selection = parseJobSelection(request.query);
    // The two lists differ in shape. With a selection, each job goes through listedJob and may
    // carry `preparation`; without one, all jobs come in the plain public form.
    const jobs = selection
      ? await Promise.all((await selectAudioJobs(selection)).map(listedJob))
      : (await listInferenceJobs()).map(toPublicInferenceJob);
    response.json({ jobs });
  }),
);

inferenceRouter.post(
  "/",
  trackedAsyncHandler(async (request, response) => {
    // Checked before the body is read, so during a live session even a malformed request is
    // answered as busy.
    if (isLiveInferenceReserved()) throw new LiveInferenceBusyError();
    const job = await startJob(requestObjectBody(request.body));
    response.status(202).json(toPublicInferenceJob(job));
  }),
);

inferenceRouter.get(
  "/:jobId",
  trackedAsyncHandler(async (request, response) => {
    const job = await requireInferenceJob(parseRouteId(request.params.jobId));
    response.json(toPublicInferenceJob(job));
  }),
);

inferenceRouter.get(
  "/:jobId/audio",
  trackedAsyncHandler(async (request, response) => {
    const id = parseRouteId(request.params.jobId);
    // Made once, so that a failed open and a failure within the stream use the same words.
    // Whatever the cause of a failed open, the client sees not found; a malformed id is refused
    // earlier, as it is parsed outside the catch.
    const notFound = new CompletedAudioNotFoundError();
    const file = await openJobAudioFile(id).catch(() => Promise.reject(notFound));
    await streamGeneratedArtifact(response, file, {
      contentType: "audio/wav",
      notFoundMessage: notFound.message,
    });
  }),
);

inferenceRouter.post(
  "/:jobId/cancel",
  trackedAsyncHandler(async (request, response) => {
    const job = await cancelInferenceJob(parseRouteId(request.params.jobId));
    response.json(toPublicInferenceJob(job));
  }),
);

inferenceRouter.post(
  "/:jobId/retry",
  trackedAsyncHandler(async (request, response) => {
    // The id comes before the reservation here, so a malformed id is refused as such even during a
    // live session.
    const id = parseRouteId(request.params.jobId);
    if (isLiveInferenceReserved()) throw new LiveInferenceBusyError();
    const job = await retryInferenceJobAsNew(id);
    response.status(202).json(toPublicInferenceJob(job));
  }),
);

inferenceRouter.delete(
  "/:jobId",
  trackedAsyncHandler(async (request, response) => {
    await deleteGeneratedAudio(parseRouteId(request.params.jobId));
    response.json({ deleted: true });
  }),
);

/** The refusals that this API words in its own way. */
const answerInferenceError: ErrorRequestHandler = (error, _request, response, next) => {
  if (error instanceof LiveInferenceBusyError) {
    sendError(response, error.status, { error: `${error.message}.`, code: error.code });
  } else if (error instanceof InferenceServiceUnavailableError) {
    sendError(response, error.status, { error: error.message });
  } else if (error instanceof ModelNotInstalledError) {
    sendError(response, 400, { error: "The selected model is not currently installed" });
  } else if (error instanceof UnknownModelError) {
    sendError(response, 400, { error: "Unknown model" });
  } else if (error instanceof InvalidRequestError) {
    sendError(response, 400, { error: error.message });
  } else {
    // Whatever isn't matched above goes on to answerServiceError.
    next(error);
  }
};

// Must stay below the routes, since Express passes an error only to handlers registered later. The
// order of the two lets the wording above win.
inferenceRouter.use(answerInferenceError, answerServiceError);

/** With what the editor knows of the take, so that both tell the same of it. */
async function listedJob(job: InferenceJob) {
  // Stays undefined when the job waits for no other, or when the other can't be found; JSON then
  // leaves `preparation` out.
  const awaited = job.blockedByJobId && (await getInferenceJob(job.blockedByJobId));
  const preparation = awaited ? { status: awaited.status, progress: awaited.progress } : undefined;
  // `status` must follow the spread, or the public job's own status would replace the shown one.
  return { ...toPublicInferenceJob(job), status: shownStatus(job), preparation };
}

async function startJob(body: Record<string, unknown>) {
  if (body.kind === "stable-audio") return startGenerateJob(parseStableAudioRequest(body));
  // The request is awaited before the start, so one that fails to parse starts no job.
  if (body.kind === "qwen") return startQwenJob(await parseQwenRequest(body));
  throw new InvalidRequestError("kind must be stable-audio or qwen");
}

/** Why the service is unavailable never leaves the host: the reasons name paths and processes. */
async function answerStatus(response: Response, verify: () => Promise<SidecarHealth>) {
  // Comes before `verify`, so neither a check nor a forced recovery runs while live inference is
  // reserved.
  if (isLiveInferenceReserved()) {
    throw new LiveInferenceBusyError("starting the finite inference service");
  }
  const health = await verify().catch(() => null);
  // Read after the check, so it shows the state that the check left behind. `lastError` is taken
  // out for both answers, the healthy one too.
  const { lastError: _, ...sidecar } = startedEngine().sidecar.getSidecarStatus();
  if (health) {
    const status: InferenceServiceStatus = { sidecar, health, queue: getInferenceQueueStatus() };
    response.json(status);
  } else {
    response.status(503).json({ sidecar, error: "The local inference service is unavailable." });
  }
}
