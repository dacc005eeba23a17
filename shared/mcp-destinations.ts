import { GENERATED_AUDIO_COLLECTIONS } from "./generated-audio";
import { isUuid } from "./guards";

export const MCP_PROJECT_KINDS = ["song", "sample", "sound-fx", "tone"] as const;

/** A library item that an MCP client asks the main window to open. */
export interface McpProjectTarget {
  kind: (typeof MCP_PROJECT_KINDS)[number];
  projectId: string;
  variationId?: string;
}

/** The editor route of the target. Targets come from outside, so this checks them as well. */
export function mcpProjectPath({ kind, projectId, variationId }: McpProjectTarget): string {
  const ids = variationId === undefined ? [projectId] : [projectId, variationId];
  if (!MCP_PROJECT_KINDS.includes(kind) || !ids.every(isUuid)) {
    throw new Error("Invalid MCP project destination");
  }
  const query = variationId ? `?variation=${variationId}` : "";
  return `/${GENERATED_AUDIO_COLLECTIONS[kind]}/${projectId}/editor${query}`;
}
