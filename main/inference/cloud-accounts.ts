import type { CloudGenerationProvider } from "../../shared/cloud-generation";

/** What the settings ask of the cloud providers. A provider's refusal is a `ServiceError`. */
export interface CloudAccounts {
  validateApiKey(provider: CloudGenerationProvider, key: string): Promise<void>;
  getStabilityCreditBalance(key: string): Promise<{ credits: number }>;
}

const stability = () => import("./cloud/stability-cloud");
const gemini = () => import("./cloud/gemini-cloud");

export const cloudAccounts: CloudAccounts = {
  validateApiKey: async (provider, key) =>
    provider === "stability"
      ? (await stability()).validateStabilityApiKey(key)
      : (await gemini()).validateGeminiApiKey(key),
  getStabilityCreditBalance: async (key) => (await stability()).getStabilityCreditBalance(key),
};
