/** What `/api/settings/mcp` answers. */
export interface McpSettingsView {
  enabled: boolean;
  allowCloud: boolean;
  status: "disabled" | "stopping" | "ready";
  /** The number of connected clients. */
  connections: number;
  /** Ready to paste into each kind of client. */
  configurations: Record<"claude" | "codex" | "generic", string>;
}
