import type { CloudGenerationProvider } from "../../shared/cloud-generation";
import { ServiceError } from "../frame/service-error";

/** What the settings ask of the cloud providers. A provider's refusal is a `ServiceError`. */
export interface CloudAccounts {
  validateApiKey(provider: CloudGenerationProvider, key: string): Promise<void>;
  getStabilityCreditBalance(key: string): Promise<{ credits: number }>;
}

/** This version speaks to no provider, so no key can be checked, and none is stored unchecked. */
export const cloudAccounts: CloudAccounts = {
  validateApiKey: (provider) => Promise.reject(noCloudGeneration(provider)),
  getStabilityCreditBalance: () => Promise.reject(noCloudGeneration("stability")),
};

function noCloudGeneration(provider: CloudGenerationProvider) {
  const message = "This version of Tolmira has no cloud generation.";
  return new ServiceError(503, message, `${provider}_unavailable`);
}
