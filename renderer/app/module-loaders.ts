import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { ComposedKind } from "../composers/drafts";
import { cachedModuleLoad, type ModuleLoader, preload } from "../page-kit/lazy-component";

// Only Home, setup and the frame are in the main module. Every other page is imported here, and
// nowhere else, so that it stays out of the first load.
export const loadLibraryModule = cachedModuleLoad(() => import("../library/library-pages"));
export const loadSettingsModule = cachedModuleLoad(() => import("../settings/settings-page"));
export const loadRecentGenerationsModule = cachedModuleLoad(
  () => import("./titlebar-panels/recent-generations-panel"),
);

const loadCreateModule = cachedModuleLoad(() => import("../editor/create-page"));
const loadGeneratedAudioEditorModule = cachedModuleLoad(() => import("../editor/editor-page"));

export const COMPOSER_LOADERS = {
  sample: cachedModuleLoad(() => import("../composers/kinds/sample-composer")),
  "sound-fx": cachedModuleLoad(() => import("../composers/kinds/sound-fx-composer")),
  tone: cachedModuleLoad(() => import("../composers/kinds/tone-composer")),
};

export const GENERATED_AUDIO_ROUTE_LOADERS = {
  sample: pagesWithComposer("sample"),
  "sound-fx": pagesWithComposer("sound-fx"),
  tone: pagesWithComposer("tone"),
};

const ROUTE_MODULES: [path: RegExp, load: ModuleLoader<unknown>][] = [
  [/^\/samples$/, GENERATED_AUDIO_ROUTE_LOADERS.sample.loadLibrary],
  [/^\/sound-fx$/, GENERATED_AUDIO_ROUTE_LOADERS["sound-fx"].loadLibrary],
  [/^\/tones$/, GENERATED_AUDIO_ROUTE_LOADERS.tone.loadLibrary],
  [/^\/instruments$/, loadLibraryModule],
  [/\/create$/, loadCreateModule],
  [/^\/settings$/, loadSettingsModule],
];

/** For a link under the pointer or the focus: its page is there by the time of the click. */
export function preloadRouteModule(path: string) {
  const match = ROUTE_MODULES.find(([pattern]) => pattern.test(path));
  if (match) preload(match[1]);
}

export function hasComposer(kind: GeneratedAudioProjectKind): kind is ComposedKind {
  return kind in COMPOSER_LOADERS;
}

export function preloadGeneratedAudioEditor(kind: GeneratedAudioProjectKind) {
  if (hasComposer(kind)) preload(GENERATED_AUDIO_ROUTE_LOADERS[kind].loadEditor);
}

/** For a page that leads to the kind's editor. Returns the function that calls the load off. */
export function scheduleEditorPreload(kind: ComposedKind) {
  return preloadWhenIdle(GENERATED_AUDIO_ROUTE_LOADERS[kind].loadEditor);
}

/** A page arrives together with its composer. One that fails says so in its own place. */
function pagesWithComposer(kind: ComposedKind) {
  const withComposer = <Module>(loadPage: ModuleLoader<Module>) =>
    cachedModuleLoad(async () => {
      const [page] = await Promise.all([loadPage(), COMPOSER_LOADERS[kind]().catch(() => {})]);
      return page;
    });
  return {
    loadLibrary: withComposer(loadLibraryModule),
    loadCreate: withComposer(loadCreateModule),
    loadEditor: withComposer(loadGeneratedAudioEditorModule),
  };
}

/** Loads a module when the page has nothing else to do. */
function preloadWhenIdle(load: ModuleLoader<unknown>) {
  if (typeof requestIdleCallback === "function") {
    const request = requestIdleCallback(() => preload(load), { timeout: 1500 });
    return () => cancelIdleCallback(request);
  }
  const timer = setTimeout(() => preload(load), 250);
  return () => clearTimeout(timer);
}
