// The built page runs this as a script of its own, which is there long before the large bundle.
import type { AppThemeId } from "../../shared/app-theme";
import type { OnboardingStatus } from "../../shared/onboarding";
import type { SettingsView } from "../../shared/settings";
import { apiGet } from "./api-client";
import { normalizeAppSettings } from "./settings-client";

/**
 * What the host has said while the bundle was loading, so that the first render is the whole page.
 * It is only a head start: whoever begins with one of these still asks, and hears of failures then.
 */
export const firstAnswers: {
  theme?: AppThemeId;
  settings?: SettingsView;
  onboarding?: OnboardingStatus;
} = {};

// Only the main window begins here, and the others may not ask for all of this.
if (window.location.pathname === "/" && window.tolmiraTheme) {
  keep("theme", window.tolmiraTheme.getTheme());
  keep("settings", apiGet<SettingsView>("/api/settings").then(normalizeAppSettings));
  keep("onboarding", apiGet("/api/onboarding"));
}

function keep<Name extends keyof typeof firstAnswers>(
  name: Name,
  asked: Promise<(typeof firstAnswers)[Name]>,
) {
  asked.then(
    (answer) => {
      firstAnswers[name] = answer;
    },
    () => {},
  );
}
