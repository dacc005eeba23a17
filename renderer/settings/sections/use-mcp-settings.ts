import { useState } from "react";
import type { McpSettingsView } from "../../../shared/mcp-settings";
import { apiGet, apiPatch } from "../../api/api-client";
import { usePolledAnswer } from "../../api/polling";

const MCP_SETTINGS_PATH = "/api/settings/mcp";
const MCP_SETTINGS_POLL_MS = 5000;

const load = (signal: AbortSignal) => apiGet<McpSettingsView>(MCP_SETTINGS_PATH, { signal });

export type McpSettings = ReturnType<typeof useMcpSettings>;

export function useMcpSettings() {
  // Apart from the other error, or the load that follows a failed save would wipe it unread.
  const [saveError, setSaveError] = useState<string | null>(null);
  const [saving, setSaving] = useState(false);
  const {
    answer: view,
    error: loadError,
    accept,
    refresh,
  } = usePolledAnswer(load, {
    everyMs: MCP_SETTINGS_POLL_MS,
    describeFailure: () => "Could not load MCP settings.",
    // A poll that overlapped a change could bring back the state from before it.
    paused: saving,
  });

  async function toggle(field: "enabled" | "allowCloud") {
    if (!view || saving) return;
    setSaving(true);
    setSaveError(null);
    const change = { enabled: view.enabled, allowCloud: view.allowCloud, [field]: !view[field] };
    await apiPatch<McpSettingsView>(MCP_SETTINGS_PATH, change).then(accept, () =>
      setSaveError("Could not save MCP settings. Try again."),
    );
    setSaving(false);
  }

  function retry() {
    setSaveError(null);
    void refresh();
  }

  return { view, saving, error: saveError ?? loadError, toggle, retry };
}
