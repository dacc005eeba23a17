import type { AppThemeId } from "./app-theme";
import type { CloudGenerationProvider, CloudGenerationStatus } from "./cloud-generation";
import { isOneOf } from "./guards";
import type { StorageLocationSettingsView } from "./storage-location";

const APPEARANCE_OPTIONS = ["system", "light", "dark"] as const;
export type Appearance = (typeof APPEARANCE_OPTIONS)[number];

/** The settings that `PATCH /api/settings` can change. */
export interface EditableSettings {
  theme: AppThemeId;
  appearance: Appearance;
  instrumentsEnabled: boolean;
  cloudGenerationEnabled: boolean;
  defaultCloudGenerationProvider: CloudGenerationProvider;
  autoplayCompletedGenerations: boolean;
  analyticsEnabled: boolean;
  notificationsEnabled: boolean;
}

export type SettingsPatch = Partial<EditableSettings>;

export interface SettingsView extends EditableSettings, CloudGenerationStatus {
  modelStorage: StorageLocationSettingsView;
  libraryStorage: StorageLocationSettingsView;
  /** The desktop shell shows notifications by itself, so the system needn't allow them. */
  ownNotifications?: true;
  /** This build was given no service to send usage counts to. */
  noUsageService?: true;
  /** This build's models are stand-ins for the real ones. */
  standInModels?: true;
}

export interface ProviderKeyStatus {
  /** A key is stored, and it decrypts. */
  configured: boolean;
  encryptionAvailable: boolean;
}

export function isAppearance(value: unknown): value is Appearance {
  return isOneOf(value, APPEARANCE_OPTIONS);
}
