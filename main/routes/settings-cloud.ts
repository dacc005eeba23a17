/*
 * Serves the routes for cloud provider keys, the generation status and the Stability credits. A
 * new key passes the encryption, shape and provider checks, in that order, before it is stored, so
 * a failure in one of them leaves the earlier key in place. Service errors go to the error handler
 * at the end of the router; other failures while saving a key or loading credits are logged and
 * replaced by a fixed message.
 */
import { Router } from "express";
import {
  CLOUD_GENERATION_PROVIDERS,
  type CloudGenerationProvider,
} from "../../shared/cloud-generation";
import type { ProviderKeyStatus } from "../../shared/settings";
import { trackedAsyncHandler } from "../frame/api-activity";
import { reportDiagnosticError } from "../frame/diagnostics";
import { ServiceError } from "../frame/service-error";
import { cloudAccounts } from "../inference/cloud-accounts";
import {
  getCloudGenerationStatus,
  preserveCloudGenerationDefault,
} from "../inference/cloud-generation";
import {
  deleteApiKey,
  EncryptionUnavailableError,
  getApiKey,
  isApiKeyEncryptionAvailable,
  setApiKey,
} from "../storage/api-keys";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";

const MAX_API_KEY_LENGTH = 512;

/**
 * The providers word the same refusal differently: a blank key gives "apiKey is required" for
 * stability and "apiKey is invalid" for gemini.
 */
const KEY_REFUSALS = {
  stability: {
    noEncryption:
      "Secure storage is unavailable on this machine. Install or unlock the OS keychain, then try again.",
    empty: "apiKey is required",
    notSaved: "The Stability API key could not be saved.",
  },
  gemini: {
    noEncryption: undefined,
    empty: "apiKey is invalid",
    notSaved: "The Google API key could not be saved.",
  },
};

/** The part of the settings that is about cloud providers: their keys, status and credits. */
export function createCloudSettingsRouter({ accounts = cloudAccounts } = {}) {
  const router = Router();

  for (const provider of CLOUD_GENERATION_PROVIDERS) {
    router.get(`/${provider}`, (_request, response) => {
      response.json(keyStatus(provider));
    });

    router.put(
      `/${provider}`,
      trackedAsyncHandler(async (request, response) => {
        const refusals = KEY_REFUSALS[provider];
        // Checked before the body is read, so without encryption even a blank key gets this
        // answer.
        if (!isApiKeyEncryptionAvailable()) {
          throw new EncryptionUnavailableError(refusals.noEncryption);
        }
        const key = parseApiKey(request.body, refusals.empty);
        await failingAs(refusals.notSaved, async () => {
          // Has to come before setApiKey: when the provider refuses, the throw skips the rest and
          // the stored key stays.
          await accounts.validateApiKey(provider, key);
          // The first key makes its provider the default, and a second key never changes that.
          await preserveCloudGenerationDefault();
          setApiKey(provider, key);
          await preserveCloudGenerationDefault();
        });
        response.json(keyStatus(provider));
      }),
    );

    router.delete(`/${provider}`, (_request, response) => {
      deleteApiKey(provider);
      response.json(keyStatus(provider));
    });
  }

  router.get(
    "/stability/credits",
    trackedAsyncHandler(async (_request, response) => {
      const key = getApiKey("stability");
      // Refused here with a 409, so the provider isn't asked without a key.
      if (!key) {
        const message = "Configure a Stability API key before checking credits.";
        throw new ServiceError(409, message, "stability_not_configured");
      }
      const { credits } = await failingAs("Stability credits could not be loaded.", () =>
        accounts.getStabilityCreditBalance(key),
      );
      response.json({ credits });
    }),
  );

  router.get(
    "/cloud-generation",
    trackedAsyncHandler(async (_request, response) => {
      response.json(await getCloudGenerationStatus());
    }),
  );

  // Express passes an error on to handlers registered after the route that failed, so this stays
  // last.
  return router.use(answerServiceError);
}

function keyStatus(provider: CloudGenerationProvider): ProviderKeyStatus {
  return {
    configured: Boolean(getApiKey(provider)),
    encryptionAvailable: isApiKeyEncryptionAvailable(),
  };
}

function parseApiKey(body: unknown, emptyMessage: string) {
  const { apiKey } = requestObjectBody(body);
  // A missing or non-string apiKey becomes an empty string, and gets the same refusal as blanks.
  const key = typeof apiKey === "string" ? apiKey.trim() : "";
  if (key === "") throw new ServiceError(400, emptyMessage, "validation");
  // Length is measured after trimming, so 512 characters pass and 513 don't. The pattern finds
  // anything outside the printable ASCII range from space to tilde, such as a line break inside
  // the key.
  if (key.length > MAX_API_KEY_LENGTH || /[^ -~]/.test(key)) {
    throw new ServiceError(400, "apiKey is invalid", "validation");
  }
  return key;
}

/** A provider's own refusal passes. Anything else is logged, and answered with the message. */
async function failingAs<Result>(message: string, work: () => Promise<Result>) {
  try {
    return await work();
  } catch (error) {
    if (error instanceof ServiceError) throw error;
    reportDiagnosticError(message, error);
    throw new ServiceError(500, message, "internal_error");
  }
}
