export const MCP_PROJECT_KINDS = ["song", "sample", "sound-fx", "tone"] as const;

/** A library item that an MCP client asks the main window to open. */
export interface McpProjectTarget {
  kind: (typeof MCP_PROJECT_KINDS)[number];
  projectId: string;
  variationId?: string;
}

const COLLECTIONS = { song: "songs", sample: "samples", "sound-fx": "sound-fx", tone: "tones" };
// Wider than `isUuid`, on purpose: any digit may stand in the version place.
const ID_FORM = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The editor route of the target. Targets come from outside, so this checks them as well. */
export function mcpProjectPath({ kind, projectId, variationId }: McpProjectTarget): string {
  const ids = variationId === undefined ? [projectId] : [projectId, variationId];
  if (
    !MCP_PROJECT_KINDS.includes(kind) ||
    !ids.every((id) => typeof id === "string" && ID_FORM.test(id))
  ) {
    throw new Error("Invalid MCP project destination");
  }
  const query = variationId ? `?variation=${variationId}` : "";
  return `/${COLLECTIONS[kind]}/${projectId}/editor${query}`;
}
