/*
 * Supplies the theme id and the light or dark appearance through two contexts, and mirrors both on
 * the html element for the stylesheets. ThemeProvider follows the theme bridge and the system's
 * color scheme, and moves between waiting, failed and a known theme. InstrumentThemeProvider uses
 * a fixed theme that is dark whatever the system prefers.
 */
import {
  memo,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { type AppThemeId, INSTRUMENT_THEME, isAppTheme } from "../../shared/app-theme";
import type { AppThemeBridge } from "../../shared/bridge";
import { firstAnswers } from "../api/first-answers";
import { AppThemeIdContext, DarkThemeContext } from "../theme/theme-context";
import { FORCED_DARK_STYLESHEET, themeStylesheet } from "../theme/theme-stylesheets";
import { Button } from "../ui/button";

const DARK_APPEARANCE = "(prefers-color-scheme: dark)";

/** Shows its children once the theme is known, so that a window never flashes another one. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const dark = useSyncExternalStore(subscribeToAppearance, prefersDarkAppearance);
  // If a first answer is already at hand, the children appear in the very first render; otherwise
  // nothing is drawn until the bridge answers.
  const [theme, setTheme] = useState<AppThemeId | "waiting" | "failed">(
    firstAnswers.theme ?? "waiting",
  );

  useEffect(() => {
    if (!window.tolmiraTheme) return setTheme("failed");
    return subscribeThemeBridge(window.tolmiraTheme, setTheme, () => setTheme("failed"));
  }, []);

  // Layout effects run before the browser paints, so the class changes in the same frame as the
  // content that depends on it.
  useLayoutEffect(() => {
    document.documentElement.classList.toggle("dark", dark);
  }, [dark]);

  // "waiting" and "failed" are states and not themes, so they never reach the attribute.
  useLayoutEffect(() => {
    if (isAppTheme(theme)) document.documentElement.dataset.appTheme = theme;
  }, [theme]);

  if (theme === "waiting") return null;
  if (theme === "failed") return <ThemeFailure />;
  return (
    <AppThemeIdContext value={theme}>
      <DarkThemeContext value={dark}>
        <ThemeStyle theme={theme} />
        {children}
      </DarkThemeContext>
    </AppThemeIdContext>
  );
}

/**
 * Memoized so that a change of appearance or new children don't rebuild the stylesheet text; only
 * another theme does.
 */
const ThemeStyle = memo(({ theme }: { theme: AppThemeId }) => (
  <style>{themeStylesheet(theme)}</style>
));

export function InstrumentThemeProvider({ children }: { children: ReactNode }) {
  useLayoutEffect(() => document.documentElement.classList.add("dark"), []);
  return (
    <AppThemeIdContext value={INSTRUMENT_THEME}>
      <DarkThemeContext value={true}>
        <style>{FORCED_DARK_STYLESHEET}</style>
        {children}
      </DarkThemeContext>
    </AppThemeIdContext>
  );
}

/** A change that overtakes the first answer is the newer of the two, and wins. */
function subscribeThemeBridge(
  bridge: AppThemeBridge,
  onTheme: (theme: AppThemeId) => void,
  onFailure: () => void,
) {
  // True while the first answer still counts. The listener is attached before the question is
  // asked, so no change can slip in between. If a change to "stability" comes first, a later
  // "candy" or a rejection is dropped. Cleanup clears the flag too, because a promise can't be
  // unsubscribed.
  let awaitsAnswer = true;
  const unsubscribe = bridge.onThemeChanged((theme) => {
    awaitsAnswer = false;
    onTheme(theme);
  });
  bridge.getTheme().then(
    (theme) => awaitsAnswer && onTheme(theme),
    () => awaitsAnswer && onFailure(),
  );
  return () => {
    awaitsAnswer = false;
    unsubscribe();
  };
}

function prefersDarkAppearance() {
  return window.matchMedia(DARK_APPEARANCE).matches;
}

/**
 * Each matchMedia call gives a new object, so the cleanup must remove the listener from this very
 * query.
 */
function subscribeToAppearance(onChange: () => void) {
  const query = window.matchMedia(DARK_APPEARANCE);
  query.addEventListener("change", onChange);
  return () => query.removeEventListener("change", onChange);
}

/**
 * Retry reloads the whole window. With a bridge present the subscription outlives the failure, so
 * a theme change also replaces this view by itself.
 */
function ThemeFailure() {
  return (
    <div role="alert" className="flex h-dvh flex-col items-center justify-center gap-4">
      <p>Could not load the application theme.</p>
      <Button variant="outline" onClick={() => window.location.reload()}>
        Retry
      </Button>
    </div>
  );
}
