import { createHash } from "node:crypto";
import type { CloudGenerationProvider, CloudGenerationStatus } from "../../shared/cloud-generation";
import { readAppPreferences, saveAppPreferences } from "../services/app-preferences";
import { getApiKey } from "../storage/api-keys";
import { getSetting } from "../storage/settings";
import { CloudCredentialError, GeminiApiError } from "./inference-errors";

interface CloudCredential {
  apiKey: string;
  /** Stored with a job, so that it never runs under another key than it was queued with. */
  fingerprint: string;
}

export async function getCloudGenerationStatus(): Promise<CloudGenerationStatus> {
  const stored = (await readAppPreferences())?.defaultCloudGenerationProvider;
  const stabilityConfigured = Boolean(getApiKey("stability"));
  const geminiConfigured = Boolean(getApiKey("gemini"));
  const onlyProvider = geminiConfigured ? "gemini" : "stability";
  return {
    stabilityConfigured,
    geminiConfigured,
    defaultCloudGenerationProvider:
      stabilityConfigured === geminiConfigured ? (stored ?? "stability") : onlyProvider,
  };
}

export async function setDefaultCloudGenerationProvider(provider: CloudGenerationProvider) {
  await saveAppPreferences({ defaultCloudGenerationProvider: provider });
}

/** Call before and after storing a key: a second key then doesn't change the default. */
export async function preserveCloudGenerationDefault() {
  const status = await getCloudGenerationStatus();
  if (status.stabilityConfigured || status.geminiConfigured) {
    await setDefaultCloudGenerationProvider(status.defaultCloudGenerationProvider);
  }
}

/** Stability needs its key alone; the cloud switch plays no part. */
export function cloudCredential(): CloudCredential {
  const apiKey = getApiKey("stability");
  if (apiKey) return credential(apiKey);
  throw new CloudCredentialError(
    "stability_key_missing",
    "Configure a Stability API key in Settings before generating in Cloud.",
  );
}

export function lyriaCredential(): CloudCredential {
  if (!getSetting("cloudGenerationEnabled")) {
    throw new GeminiApiError(
      "cloud_generation_disabled",
      "Enable Cloud generation in Settings.",
      403,
    );
  }
  const apiKey = getApiKey("gemini");
  if (apiKey) return credential(apiKey);
  throw new GeminiApiError("gemini_key_missing", "Configure a Google API key in Settings.", 409);
}

/** Binds a new Lyria job to Google, and to the key that is stored now. */
export function lyriaJobFields(modelId: string) {
  const providerKeyFingerprint = lyriaCredential().fingerprint;
  return { executionBackend: "gemini", providerModelId: modelId, providerKeyFingerprint } as const;
}

function credential(apiKey: string): CloudCredential {
  return { apiKey, fingerprint: createHash("sha256").update(apiKey).digest("hex") };
}
