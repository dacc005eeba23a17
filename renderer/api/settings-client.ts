import { DEFAULT_APP_THEME, isAppTheme } from "../../shared/app-theme";
import type { SettingsPatch, SettingsView } from "../../shared/settings";
import type { StorageLocationSettingsView } from "../../shared/storage-location";
import { apiGet, apiPatch } from "./api-client";

export const DEFAULT_APP_SETTINGS: SettingsView = {
  theme: DEFAULT_APP_THEME,
  appearance: "system",
  instrumentsEnabled: false,
  cloudGenerationEnabled: false,
  stabilityConfigured: false,
  geminiConfigured: false,
  defaultCloudGenerationProvider: "stability",
  autoplayCompletedGenerations: true,
  analyticsEnabled: true,
  notificationsEnabled: false,
  modelStorage: defaultStorage("~/Tolmira/Models"),
  libraryStorage: defaultStorage("~/Tolmira/Library"),
};

/** Reads and changes the host's settings, and never lets an older answer replace a newer one. */
export function createSettingsClient(onSettings: (settings: SettingsView) => void) {
  let lastChange: Promise<unknown> = Promise.resolve();
  let readCount = 0;
  let newestRead: { number: number; settings: SettingsView } | undefined;

  async function refreshSettings(): Promise<SettingsView> {
    const changeBefore = lastChange;
    await changeBefore;
    const number = ++readCount;
    const settings = normalizeAppSettings(await apiGet("/api/settings"));
    // A change began meanwhile, and this answer may be from before it.
    if (lastChange !== changeBefore) return refreshSettings();

    if (number > (newestRead?.number ?? 0)) {
      newestRead = { number, settings };
      onSettings(settings);
    }
    return settings;
  }

  function updateSettings(patch: SettingsPatch) {
    const change = lastChange.then(async () => {
      const answer = normalizeAppSettings(await apiPatch("/api/settings", patch));
      // The answer to a change repeats what the host last saw of the drives. Only a read looks.
      const { modelStorage, libraryStorage } = newestRead?.settings ?? answer;
      const settings = { ...answer, modelStorage, libraryStorage };
      onSettings(settings);
      return settings;
    });
    lastChange = change.catch(() => {});
    return change;
  }

  return { refreshSettings, updateSettings };
}

export function normalizeAppSettings(answer: Partial<SettingsView>): SettingsView {
  const given = Object.entries(answer).filter(([, value]) => value !== null);
  return {
    ...DEFAULT_APP_SETTINGS,
    ...Object.fromEntries(given),
    theme: isAppTheme(answer.theme) ? answer.theme : DEFAULT_APP_THEME,
    defaultCloudGenerationProvider:
      answer.defaultCloudGenerationProvider === "gemini" ? "gemini" : "stability",
  };
}

function defaultStorage(location: string): StorageLocationSettingsView {
  return {
    preference: "default",
    selectedLocation: location,
    activeLocation: location,
    activeLocationAvailable: true,
    defaultLocation: location,
    pendingDefaultMove: false,
    storedBytes: 0,
    storedBytesExact: true,
    freeBytes: 0,
  };
}
