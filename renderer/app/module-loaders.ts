import { cachedModuleLoad, type ModuleLoader, preload } from "./lazy-component";

// Only Home, setup and the frame are in the main module. Every other page is imported here, and
// nowhere else, so that it stays out of the first load.
export const loadLibraryModule = cachedModuleLoad(() => import("../library/library-pages"));
export const loadSettingsModule = cachedModuleLoad(() => import("../settings/settings-page"));
export const loadRecentGenerationsModule = cachedModuleLoad(
  () => import("./titlebar-panels/recent-generations-panel"),
);

const ROUTE_MODULES: [path: RegExp, load: ModuleLoader<unknown>][] = [
  [/^\/(samples|sound-fx|tones|instruments)$/, loadLibraryModule],
  [/^\/settings$/, loadSettingsModule],
];

/** For a link under the pointer or the focus: its page is there by the time of the click. */
export function preloadRouteModule(path: string) {
  const match = ROUTE_MODULES.find(([pattern]) => pattern.test(path));
  if (match) preload(match[1]);
}

/** Loads a module when the page has nothing else to do. Returns the function that calls it off. */
export function preloadWhenIdle(load: ModuleLoader<unknown>) {
  if (typeof requestIdleCallback === "function") {
    const request = requestIdleCallback(() => preload(load), { timeout: 1500 });
    return () => cancelIdleCallback(request);
  }
  const timer = setTimeout(() => preload(load), 250);
  return () => clearTimeout(timer);
}
