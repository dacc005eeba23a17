import { useState } from "react";
import type { SettingsPatch } from "../../shared/settings";
import { errorText, isApiError } from "../api/api-client";
import { useAppSettings } from "../page-kit/app-settings";

export type SettingsChanges = ReturnType<typeof useSettingsChanges>;

/** The page stores one change at a time, and has one place where it says what went wrong. */
export function useSettingsChanges() {
  const { loading, loadError, updateSettings } = useAppSettings();
  const [saving, setSaving] = useState(false);
  const [pageError, setPageError] = useState<string | null>(null);

  async function save(patch: SettingsPatch, fallback: string, { hostWordsOnly = false } = {}) {
    setSaving(true);
    setPageError(null);
    await updateSettings(patch).catch((error) =>
      setPageError(hostWordsOnly && !isApiError(error) ? fallback : errorText(error, fallback)),
    );
    setSaving(false);
  }

  return {
    save,
    /** No control takes a change now. */
    locked: loading || saving,
    setSaving,
    error: pageError ?? loadError,
    setPageError,
  };
}
