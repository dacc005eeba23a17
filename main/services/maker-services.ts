import { createPublicKey, type KeyObject } from "node:crypto";
import { isLoopbackHttp } from "../frame/loopback";

/** A release fills these in. The environment variable of the same name comes first. */
const RELEASE_DEFAULTS = {
  TOLMIRA_UPDATE_FEED_URL: "",
  /** Ed25519, as SPKI in DER, in base64. */
  TOLMIRA_UPDATE_PUBLIC_KEY: "",
  TOLMIRA_FEEDBACK_URL: "",
  TOLMIRA_ANALYTICS_ORIGIN: "",
  TOLMIRA_ANALYTICS_KEY: "",
};

export interface UpdateFeed {
  /** The folder that holds the metadata and the archive. */
  baseUrl: URL;
  publicKey: KeyObject;
}

/** Null unless both its address and its key are set. */
export function configuredUpdateFeed(): UpdateFeed | null {
  const baseUrl = address("TOLMIRA_UPDATE_FEED_URL", "/macos/arm64/");
  const publicKey = readSetting("TOLMIRA_UPDATE_PUBLIC_KEY", "an Ed25519 public key", (text) => {
    const key = createPublicKey({ key: Buffer.from(text, "base64"), format: "der", type: "spki" });
    return key.asymmetricKeyType === "ed25519" ? key : null;
  });
  return baseUrl && publicKey && { baseUrl, publicKey };
}

export function configuredFeedbackUrl() {
  return address("TOLMIRA_FEEDBACK_URL", "/items/tolmira_feedback");
}

/** Null unless both its address and the project's key are set. */
export function configuredUsageService() {
  const url = address("TOLMIRA_ANALYTICS_ORIGIN", "/i/v0/e/");
  const projectKey = readSetting("TOLMIRA_ANALYTICS_KEY", "a project key", (text) => text);
  return url && projectKey ? { url, projectKey } : null;
}

type SettingName = keyof typeof RELEASE_DEFAULTS;

function address(name: SettingName, path: string) {
  return readSetting(name, "an https or loopback address", (text) => {
    const url = new URL(text);
    return url.protocol === "https:" || isLoopbackHttp(url) ? new URL(path, url.origin) : null;
  });
}

/** A value that can't be used counts as unset. */
function readSetting<Value>(
  name: SettingName,
  expected: string,
  parse: (text: string) => Value | null,
) {
  const text = process.env[name] || RELEASE_DEFAULTS[name];
  if (text === "") return null;
  try {
    const value = parse(text);
    if (value) return value;
  } catch {
    // Told below, without the value.
  }
  console.warn(`[app] ${name} is ignored: it is not ${expected}.`);
  return null;
}
