import { mkdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { app } from "#desktop";
import { isRecord } from "../../shared/guards";
import { type Appearance, isAppearance } from "../../shared/settings";
import { unlessAbsent } from "../frame/storage-errors";
import { replaceFileSync, syncPathSync } from "./durable-files";

/** What the host needs before the database opens, or must keep apart from it. */
export interface Settings {
  appearance: Appearance;
  instrumentsEnabled: boolean;
  cloudGenerationEnabled: boolean;
  autoplayCompletedGenerations: boolean;
  /** For each store: the base the user asked for, and the one in use. Null is the default. */
  modelStorageLocation: string | null;
  activeModelStorageLocation: string | null;
  libraryStorageLocation: string | null;
  activeLibraryStorageLocation: string | null;
  /** Read it through `readLibraryRelocationJournal`, which checks it. */
  storageRelocationJournal: unknown;
  autosave: boolean;
  /** Encrypted, by provider: see `api-keys`. */
  apiKeys: Record<string, unknown>;
}

export const SETTINGS_FILE_NAME = "tolmira-settings.json";

const DEFAULTS: Settings = {
  appearance: "system",
  instrumentsEnabled: false,
  cloudGenerationEnabled: false,
  autoplayCompletedGenerations: true,
  modelStorageLocation: null,
  activeModelStorageLocation: null,
  libraryStorageLocation: null,
  activeLibraryStorageLocation: null,
  storageRelocationJournal: null,
  autosave: true,
  apiKeys: {},
};

let store: { path: string; values: Settings } | undefined;
let creation: Promise<void> | undefined;
const listeners = new Set<(written: Partial<Settings>) => void>();

/** Reads the file once per process. A failure is final. */
export function initSettings(): Promise<void> {
  creation ??= (async () => {
    const path = join(app.getPath("userData"), SETTINGS_FILE_NAME);
    store = { path, values: readSettingsFile(path) };
  })();
  return creation;
}

/** Forgets what was read, so that the next `initSettings` starts from the file again. */
export function closeSettings() {
  store = undefined;
  creation = undefined;
}

export function settingsInitialized() {
  return store !== undefined;
}

export function getSetting<Key extends keyof Settings>(key: Key): Settings[Key] {
  return openStore().values[key];
}

export function setSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]) {
  setSettings({ [key]: value });
}

/** One write for all keys, which survives a power cut once this has returned. */
export function setSettings(written: Partial<Settings>) {
  setSettingsUnsynced(written);
  syncPathSync(dirname(openStore().path));
}

/**
 * When this fails, file and memory keep what they had. For a caller that must tell such a failure
 * from one of `syncSettingsToDisk`, after which nobody knows.
 */
export function setSettingsUnsynced(written: Partial<Settings>) {
  const opened = openStore();
  const values = { ...opened.values, ...written };
  mkdirSync(dirname(opened.path), { recursive: true, mode: 0o700 });
  replaceFileSync(opened.path, `${JSON.stringify(values, null, 2)}\n`);
  opened.values = values;
  for (const listener of listeners) listener(written);
}

/** Makes the last write survive a power cut. */
export function syncSettingsToDisk() {
  const { path } = openStore();
  syncPathSync(path);
  syncPathSync(dirname(path));
}

/** The listener runs before the write returns, and stays for the rest of the process. */
export function onSettingsWritten(listener: (written: Partial<Settings>) => void) {
  listeners.add(listener);
}

function openStore() {
  if (!store) throw new Error("Settings not initialized. Call initSettings() first.");
  return store;
}

/**
 * The file says where the library is, so one that can't be understood is never replaced by the
 * defaults. For the same reason a damaged location is kept: its store refuses it by name.
 */
function readSettingsFile(path: string): Settings {
  const stored = parseJson(unlessAbsent(() => readFileSync(path, "utf8")) ?? "{}");
  if (!isRecord(stored)) {
    throw new Error(`The settings file is damaged and was left as it is: ${path}`);
  }
  const values = { ...DEFAULTS, ...stored };
  if (!isAppearance(values.appearance)) values.appearance = DEFAULTS.appearance;
  if (!isRecord(values.apiKeys)) values.apiKeys = {};
  for (const key of SWITCHES) {
    if (typeof values[key] !== "boolean") values[key] = DEFAULTS[key];
  }
  return values;
}

const SWITCHES = [
  "instrumentsEnabled",
  "cloudGenerationEnabled",
  "autoplayCompletedGenerations",
] as const;

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
