import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { SettingsPatch, SettingsView } from "../../shared/settings";
import { errorText } from "../api/api-client";
import { firstAnswers } from "../api/first-answers";
import { poll, useAnswer } from "../api/polling";
import { createSettingsClient, DEFAULT_APP_SETTINGS } from "../api/settings-client";
import {
  runStorageMove,
  type StorageMoveKind,
  type StorageOperation,
  type Store,
} from "./storage-move";

const FIRST_LOAD_RETRY_MS = 2000;

interface AppSettings {
  /** The defaults, until the first answer arrives. */
  settings: SettingsView;
  /** True only until the first load has ended. */
  loading: boolean;
  /** Why the first load failed. Any later answer clears it. */
  loadError: string | null;
  updateSettings(patch: SettingsPatch): Promise<SettingsView>;
  refreshSettings(): Promise<SettingsView>;
  movingStorage: boolean;
  /** The move that runs, or the outcome of the last one until it is dismissed. */
  storageOperation: StorageOperation | null;
  /** Does nothing while another move runs. */
  startStorageMove(store: Store, kind: StorageMoveKind): Promise<void>;
  dismissStorageOperation(): void;
}

const AppSettingsContext = createContext<AppSettings | null>(null);

export function useAppSettings() {
  const value = useContext(AppSettingsContext);
  if (!value) throw new Error("useAppSettings must be used inside AppSettingsProvider");
  return value;
}

export function AppSettingsProvider({ children }: { children: ReactNode }) {
  const [settings, acceptSettings] = useAnswer<SettingsView | null>(firstAnswers.settings ?? null);
  const [firstFailure, setFirstFailure] = useState<string | null>(null);
  const [client] = useState(() => createSettingsClient(acceptSettings));
  const moves = useStorageMoves(client.refreshSettings);

  useEffect(() => {
    client
      .refreshSettings()
      .catch((error) => setFirstFailure(errorText(error, "Failed to load settings.")));
  }, [client]);

  // Most pages never ask themselves, and would go by the defaults for the rest of the session.
  const loadError = settings ? null : firstFailure;
  useEffect(() => {
    if (loadError === null) return;
    return poll(() => client.refreshSettings().catch(() => {}), { everyMs: FIRST_LOAD_RETRY_MS });
  }, [loadError, client]);

  const value = useMemo(
    () => ({
      settings: settings ?? DEFAULT_APP_SETTINGS,
      loading: !settings && loadError === null,
      loadError,
      ...client,
      ...moves,
    }),
    [settings, loadError, client, moves],
  );
  return <AppSettingsContext value={value}>{children}</AppSettingsContext>;
}

function useStorageMoves(refreshSettings: AppSettings["refreshSettings"]) {
  const [storageOperation, publish] = useState<StorageOperation | null>(null);
  // Not state: a second click can come before the next render.
  const inFlight = useRef(false);

  const startStorageMove = useCallback(
    async (store: Store, kind: StorageMoveKind) => {
      if (inFlight.current) return;
      inFlight.current = true;
      try {
        await runStorageMove({ store, kind, refreshSettings, publish });
      } finally {
        inFlight.current = false;
      }
    },
    [refreshSettings],
  );

  return useMemo(
    () => ({
      storageOperation,
      movingStorage: storageOperation?.status === "running",
      startStorageMove,
      dismissStorageOperation() {
        if (!inFlight.current) publish(null);
      },
    }),
    [storageOperation, startStorageMove],
  );
}
