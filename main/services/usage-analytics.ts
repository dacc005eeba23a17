import { randomUUID } from "node:crypto";
import { signalOrTimeout } from "../frame/waiting";
import { readAppPreferences, saveAppPreferences } from "./app-preferences";
import { configuredUsageService } from "./maker-services";

type UsageEvent = "app_opened" | "setup_completed" | "audio_generation_completed";

export interface UsageAnalyticsOptions {
  version: string;
  packaged: boolean;
  /** False in a self-test, and in a run that an MCP client launched. */
  interactive: boolean;
  /** Nothing is counted until first-run setup has been completed. */
  onboardingCompleted: () => boolean;
}

const SEND_TIMEOUT_MS = 5000;

let analyticsEnabled = false;
/** Null when this run sends nothing, whatever the preference says. */
let captureContext: ReturnType<typeof resolveCaptureContext> = null;
/** Aborts every send in flight when the user switches analytics off. */
let consent = new AbortController();

export async function initializeUsageAnalytics(options: UsageAnalyticsOptions) {
  const preferences = await readAppPreferences();
  if (!preferences) throw new Error("Analytics preference is unavailable.");
  analyticsEnabled = preferences.analyticsEnabled;
  captureContext = resolveCaptureContext(options);
}

export function getAnalyticsEnabled() {
  return analyticsEnabled;
}

export async function setAnalyticsEnabled(enabled: boolean) {
  const saved = await saveAppPreferences({ analyticsEnabled: enabled });
  if (!saved) throw new Error("Analytics preference could not be saved.");
  analyticsEnabled = enabled;
  if (enabled) return;
  consent.abort();
  consent = new AbortController();
}

/** Counts a moment of use, without any identity. Never fails: write `void captureUsage(…)`. */
export async function captureUsage(event: UsageEvent): Promise<void> {
  if (!analyticsEnabled || !captureContext?.onboardingCompleted()) return;
  const { url, projectKey, version, environment } = captureContext;
  try {
    const response = await fetch(url, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      redirect: "error",
      signal: signalOrTimeout(consent.signal, SEND_TIMEOUT_MS),
      body: JSON.stringify({
        api_key: projectKey,
        event,
        distinct_id: randomUUID(),
        properties: {
          app_version: version,
          environment,
          $process_person_profile: false,
          $geoip_disable: true,
          $ip: "127.0.0.1",
        },
      }),
    });
    await response.body?.cancel();
  } catch {
    // An event that can't be sent is lost, and nobody is troubled with that.
  }
}

function resolveCaptureContext(options: UsageAnalyticsOptions) {
  const { version, packaged, interactive, onboardingCompleted } = options;
  if (!interactive || !(packaged || process.env.TOLMIRA_DEV_ANALYTICS === "1")) return null;
  const service = configuredUsageService();
  const environment = packaged ? "production" : "development";
  return service && { ...service, version, environment, onboardingCompleted };
}
