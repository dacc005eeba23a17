import { cloudProviderForModel } from "../../shared/cloud-generation";
import { ServiceError } from "../frame/service-error";
import { getApiKey } from "../storage/api-keys";
import { getSetting } from "../storage/settings";
import { readAppPreferences, saveAppPreferences } from "./app-preferences";

/** What the user lets AI clients do. */
export interface McpPreferences {
  enabled: boolean;
  allowCloud: boolean;
}

export class McpAccessError extends ServiceError {
  override name = "McpAccessError";

  constructor(code: string, message: string) {
    super(403, message, code);
  }
}

export async function getMcpPreferences(): Promise<McpPreferences> {
  const row = await readAppPreferences();
  if (!row) throw new Error("MCP preferences are unavailable");
  return { enabled: row.mcpEnabled, allowCloud: row.mcpAllowCloud };
}

export async function setMcpPreferences({ enabled, allowCloud }: McpPreferences) {
  await saveAppPreferences({ mcpEnabled: enabled, mcpAllowCloud: allowCloud });
}

export async function assertMcpEnabled() {
  const preferences = await getMcpPreferences();
  if (preferences.enabled) return preferences;
  throw new McpAccessError("mcp_disabled", "Enable MCP in Tolmira Settings to continue.");
}

/**
 * Refuses a generation that an MCP client may not start. Without `requireEnabled`, a job that was
 * queued while MCP was on still runs, but its right to use the cloud is tested once more.
 */
export async function assertMcpGenerationAllowed(modelId: string, requireEnabled = true) {
  const { allowCloud } = requireEnabled ? await assertMcpEnabled() : await getMcpPreferences();
  const provider = cloudProviderForModel(modelId);
  if (provider && !(allowCloud && getSetting("cloudGenerationEnabled") && getApiKey(provider))) {
    throw new McpAccessError(
      "mcp_cloud_disabled",
      "MCP cloud generation is unavailable. Enable it and configure the selected provider in Tolmira Settings, or select an installed local model.",
    );
  }
}
