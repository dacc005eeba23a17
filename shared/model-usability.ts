import type { ModelView } from "./models";

export function isCatalogEntryInstalled(model: Pick<ModelView, "installState" | "installed">) {
  return model.installState === "installed" && model.installed;
}

/** Installed, and not too much for this machine. */
export function isModelUsable(
  model: Pick<ModelView, "installState" | "installed" | "hardwareRecommendation">,
) {
  return isCatalogEntryInstalled(model) && model.hardwareRecommendation?.status !== "unavailable";
}
