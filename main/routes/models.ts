import { type ErrorRequestHandler, type Request, Router } from "express";
import type { DownloadErrorCode } from "../../shared/models";
import { trackedAsyncHandler } from "../frame/api-activity";
import { sendError, sendInternalError } from "../frame/http-errors";
import { ServiceError } from "../frame/service-error";
import { DownloadError } from "../models/downloads/download-error";
import {
  type HuggingFaceAccount,
  huggingFaceAccount,
} from "../models/downloads/hugging-face-account";
import { EncryptionUnavailableError, isApiKeyEncryptionAvailable } from "../storage/api-keys";
import { modelService } from "../upkeep/model-service";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";

const STATUS_OF_CODE: Record<DownloadErrorCode, number> = {
  not_found: 404,
  auth: 401,
  busy: 409,
  incompatible: 422,
  disk: 422,
  validation: 400,
  hub: 400,
  cancelled: 400,
};

export function createModelsRouter({ service = modelService, account = huggingFaceAccount } = {}) {
  const router = Router();

  router.get(
    "/",
    trackedAsyncHandler(async (_request, response) => {
      response.json(await service.buildCatalogResponse());
    }),
  );

  // Before "/:modelId", which would take "huggingface" for a model.
  router
    .route("/huggingface")
    .get(
      trackedAsyncHandler(async (_request, response) => {
        response.json(await account.status({ refresh: true }));
      }),
    )
    .put(
      trackedAsyncHandler(async (request, response) => {
        response.json(await saveToken(account, request.body));
      }),
    )
    .delete(
      trackedAsyncHandler(async (_request, response) => {
        response.json(account.removeToken());
      }),
    );

  router
    .route("/:modelId")
    .get(
      trackedAsyncHandler(async (request, response) => {
        response.json(service.getModelStatus(modelIdOf(request)));
      }),
    )
    .delete(
      trackedAsyncHandler(async (request, response) => {
        response.json(await service.deleteInstalledModel(modelIdOf(request)));
      }),
    );

  router.post(
    "/:modelId/download",
    trackedAsyncHandler(async (request, response) => {
      response.status(202).json(await service.beginModelDownload(modelIdOf(request)));
    }),
  );

  // These two answer at once and aren't counted, so they still work while the application quits.
  router.get("/:modelId/download", (request, response) => {
    response.json(service.readModelDownloadProgress(modelIdOf(request)));
  });
  router.post("/:modelId/download/cancel", (request, response) => {
    response.json(service.stopModelDownload(modelIdOf(request)));
  });

  return router.use(answerServiceError, sendDownloadError);
}

const sendDownloadError: ErrorRequestHandler = (error, _request, response, _next) => {
  if (!(error instanceof DownloadError)) {
    return sendInternalError(response, "Model API request failed", error);
  }
  sendError(response, STATUS_OF_CODE[error.code], { error: error.message, code: error.code });
};

export const modelsRouter = createModelsRouter();

function modelIdOf(request: Request) {
  return String(request.params.modelId);
}

async function saveToken(account: HuggingFaceAccount, body: unknown) {
  if (!isApiKeyEncryptionAvailable()) throw noSecureStorage();
  const { token } = requestObjectBody(body);
  const trimmed = typeof token === "string" ? token.trim() : "";
  if (!trimmed) throw new ServiceError(400, "token is required", "validation");
  try {
    return await account.saveToken(trimmed);
  } catch (error) {
    if (error instanceof EncryptionUnavailableError) throw noSecureStorage();
    // Neither logged nor passed on: the failure of a request may quote its token.
    throw new ServiceError(400, "Token validation failed.", "auth");
  }
}

function noSecureStorage() {
  return new EncryptionUnavailableError(
    "Secure storage is unavailable on this machine. Install or unlock the OS keychain, then try again.",
  );
}
