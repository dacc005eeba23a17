/*
 * Keeps one API key per provider in the `apiKeys` setting, encrypted by the operating system's
 * means and written as base64 text. Storing a key throws when encryption is unavailable, while
 * reading one then gives undefined.
 */
import { safeStorage } from "#desktop";
import { ServiceError } from "../frame/service-error";
import { getSetting, setSetting } from "./settings";

type ApiKeyProvider = "stability" | "gemini" | "huggingface";

export class EncryptionUnavailableError extends ServiceError {
  override name = "EncryptionUnavailableError";

  constructor(message = "OS keychain encryption is not available; refusing to store API key.") {
    super(503, message, "encryption_unavailable");
  }
}

export function isApiKeyEncryptionAvailable() {
  return safeStorage.isEncryptionAvailable();
}

/** An entry that doesn't decrypt counts as no key, and stays: the keychain may only be locked. */
export function getApiKey(provider: ApiKeyProvider): string | undefined {
  const entry = getSetting("apiKeys")[provider];
  if (typeof entry !== "string" || entry === "") return undefined;
  try {
    return safeStorage.decryptString(Buffer.from(entry, "base64"));
  } catch {
    return undefined;
  }
}

export function setApiKey(provider: ApiKeyProvider, key: string) {
  if (!isApiKeyEncryptionAvailable()) throw new EncryptionUnavailableError();
  const entry = safeStorage.encryptString(key).toString("base64");
  // The setting is written as one map, so the other providers' entries must be copied along or
  // they would be dropped.
  setSetting("apiKeys", { ...getSetting("apiKeys"), [provider]: entry });
}

export function deleteApiKey(provider: ApiKeyProvider) {
  // Nothing is decrypted here, so even an entry that can't be read any more can be removed.
  const { [provider]: _removed, ...others } = getSetting("apiKeys");
  setSetting("apiKeys", others);
}
