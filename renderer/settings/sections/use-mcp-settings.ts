import { useEffect, useState } from "react";
import type { McpSettingsView } from "../../../shared/mcp-settings";
import { apiGet, apiPatch, isApiError } from "../../api/api-client";
import { poll, useAnswer } from "../../api/polling";

const MCP_SETTINGS_PATH = "/api/settings/mcp";
const MCP_SETTINGS_POLL_MS = 5000;

export type McpSettings = ReturnType<typeof useMcpSettings>;

export function useMcpSettings() {
  const [view, setView] = useAnswer<McpSettingsView | null>(null);
  const [loadError, setLoadError] = useAnswer<string | null>(null);
  // Apart from the other error, or the load that follows a failed save would wipe it unread.
  const [saveError, setSaveError] = useState<string | null>(null);
  /** This host has no connector. */
  const [absent, setAbsent] = useState(false);
  const [saving, setSaving] = useState(false);
  const [retries, setRetries] = useState(0);

  useEffect(() => {
    // A poll that overlapped a change could bring back the state from before it.
    if (saving || absent) return;
    const request = new AbortController();
    async function load() {
      try {
        const answer = await apiGet<McpSettingsView>(MCP_SETTINGS_PATH, { signal: request.signal });
        if (request.signal.aborted) return;
        setView(answer);
        setLoadError(null);
      } catch (error) {
        if (request.signal.aborted) return;
        if (isApiError(error) && error.status === 404) setAbsent(true);
        else setLoadError("Could not load MCP settings.");
      }
    }
    const stopPolling = poll(load, { everyMs: MCP_SETTINGS_POLL_MS, atOnce: true });
    return () => {
      stopPolling();
      request.abort();
    };
  }, [saving, absent, retries, setView, setLoadError]);

  async function toggle(field: "enabled" | "allowCloud") {
    if (!view || saving) return;
    setSaving(true);
    setSaveError(null);
    const change = { enabled: view.enabled, allowCloud: view.allowCloud, [field]: !view[field] };
    await apiPatch<McpSettingsView>(MCP_SETTINGS_PATH, change).then(setView, () =>
      setSaveError("Could not save MCP settings. Try again."),
    );
    setSaving(false);
  }

  function retry() {
    setSaveError(null);
    setRetries(retries + 1);
  }

  return { view, absent, saving, error: saveError ?? loadError, toggle, retry };
}
