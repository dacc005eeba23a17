/*
 * Reads and patches the app settings, and mounts the cloud provider routes on the same base path.
 * A patch is checked as a whole by a table of rules, then the current view is built, and only then
 * are the values handed to their setters. The answer combines that view with the values that may
 * have changed, so the storage locations aren't looked up twice.
 */
import { Router } from "express";
import { usesSystemNotifications } from "#desktop";
import { isAppTheme } from "../../shared/app-theme";
import { CLOUD_GENERATION_PROVIDERS } from "../../shared/cloud-generation";
import { isOneOf } from "../../shared/guards";
import {
  type EditableSettings,
  isAppearance,
  type SettingsPatch,
  type SettingsView,
} from "../../shared/settings";
import { trackedAsyncHandler } from "../frame/api-activity";
import { ServiceError } from "../frame/service-error";
import {
  getCloudGenerationStatus,
  setDefaultCloudGenerationProvider,
} from "../inference/cloud-generation";
import { shipsStandInLock } from "../models/lock";
import { getAppTheme, setAppTheme } from "../services/app-theme";
import { configuredUsageService } from "../services/maker-services";
import { getNotificationsEnabled, setNotificationsEnabled } from "../services/notifications";
import { getAnalyticsEnabled, setAnalyticsEnabled } from "../services/usage-analytics";
import { getSetting, setSettings } from "../storage/settings";
import { libraryStorageLocation } from "../upkeep/library-location";
import { modelStorageLocation } from "../upkeep/model-location";
import { answerServiceError } from "./answer-service-error";
import { requestObjectBody } from "./request-body";
import { createCloudSettingsRouter } from "./settings-cloud";

/**
 * A refusal continues the member's name, as in "theme must identify a registered application
 * theme."
 */
type Rule = [accepts: (value: unknown) => boolean, refusal: string];

const BOOLEAN: Rule = [(value) => typeof value === "boolean", "must be a boolean."];

/** The first member that is refused, in this order, decides the answer. */
const RULES: Record<keyof EditableSettings, Rule> = {
  defaultCloudGenerationProvider: [
    (value) => isOneOf(value, CLOUD_GENERATION_PROVIDERS),
    "must be stability or gemini.",
  ],
  analyticsEnabled: BOOLEAN,
  notificationsEnabled: BOOLEAN,
  theme: [isAppTheme, "must identify a registered application theme."],
  appearance: [isAppearance, 'must be "system", "light", or "dark".'],
  instrumentsEnabled: BOOLEAN,
  cloudGenerationEnabled: BOOLEAN,
  autoplayCompletedGenerations: BOOLEAN,
};

export const settingsRouter = Router();

settingsRouter.get(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json(await settingsView());
  }),
);

settingsRouter.patch(
  "/",
  trackedAsyncHandler(async (request, response) => {
    // Throws before anything is stored, so one bad member holds back the valid ones too.
    const patch = parseSettingsPatch(request.body);
    // Built first, so that a view which can't be built changes nothing.
    const before = await settingsView();
    await applySettings(patch);
    // Later members win: the older view supplies the storage locations and key status, and fresh
    // readings replace the look, feature and behaviour settings. The default provider is taken
    // from the patch, as the cloud status isn't read again.
    response.json({
      ...before,
      ...lookAndFeatureSettings(),
      defaultCloudGenerationProvider:
        patch.defaultCloudGenerationProvider ?? before.defaultCloudGenerationProvider,
      ...behaviourSettings(),
    } satisfies SettingsView);
  }),
);

// The error handler goes last, so that it also gets the errors of the routes above.
settingsRouter.use(createCloudSettingsRouter(), answerServiceError);

function parseSettingsPatch(body: unknown): SettingsPatch {
  const given = requestObjectBody(body);
  const patch: Record<string, unknown> = {};
  for (const [member, [accepts, refusal]] of Object.entries(RULES)) {
    // An absent member is left as it is, whereas null counts as a value and goes through its rule.
    // Members without a rule aren't looked at, so they are dropped silently.
    if (!Object.hasOwn(given, member)) continue;
    if (!accepts(given[member])) throw new ServiceError(400, `${member} ${refusal}`, "validation");
    patch[member] = given[member];
  }
  return patch;
}

async function applySettings(patch: SettingsPatch) {
  const { analyticsEnabled, notificationsEnabled, theme, defaultCloudGenerationProvider, ...rest } =
    patch;
  // Compared with undefined, because false is a value to store as well.
  if (analyticsEnabled !== undefined) await setAnalyticsEnabled(analyticsEnabled);
  if (notificationsEnabled !== undefined) await setNotificationsEnabled(notificationsEnabled);
  // The rest holds the members without a setter of their own, such as appearance. They go to the
  // settings store in one call, which is skipped when there are none.
  if (Object.keys(rest).length > 0) setSettings(rest);
  if (theme) await setAppTheme(theme);
  if (defaultCloudGenerationProvider) {
    await setDefaultCloudGenerationProvider(defaultCloudGenerationProvider);
  }
}

async function settingsView(): Promise<SettingsView> {
  const [modelStorage, libraryStorage] = await Promise.all([
    modelStorageLocation.settingsView(),
    libraryStorageLocation.settingsView(),
  ]);
  const cloudStatus = await getCloudGenerationStatus();
  // Spreading false adds nothing, so the last three flags are present when true and left out
  // otherwise.
  return {
    ...lookAndFeatureSettings(),
    ...cloudStatus,
    ...behaviourSettings(),
    modelStorage,
    libraryStorage,
    ...(!usesSystemNotifications && { ownNotifications: true }),
    ...(!configuredUsageService() && { noUsageService: true }),
    ...(shipsStandInLock() && { standInModels: true }),
  };
}

function lookAndFeatureSettings() {
  return {
    theme: getAppTheme(),
    appearance: getSetting("appearance"),
    instrumentsEnabled: getSetting("instrumentsEnabled"),
    cloudGenerationEnabled: getSetting("cloudGenerationEnabled"),
  };
}

function behaviourSettings() {
  return {
    autoplayCompletedGenerations: getSetting("autoplayCompletedGenerations"),
    analyticsEnabled: getAnalyticsEnabled(),
    notificationsEnabled: getNotificationsEnabled(),
  };
}
