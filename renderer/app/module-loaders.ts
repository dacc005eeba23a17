import { withComposer } from "../composers/composer-loaders";
import type { ComposedKind } from "../composers/drafts";
import { loadCreateModule } from "../editor/create-page-loader";
import { EDITOR_LOADERS } from "../editor/editor-loaders";
import { cachedModuleLoad, type ModuleLoader, preload } from "../page-kit/lazy-component";

// Only Home, setup and the frame are in the main module. Every other page is imported by a
// loader alone, so that it stays out of the first load.
export const loadLibraryModule = cachedModuleLoad(() => import("../library/library-pages"));
export const loadModelsModule = cachedModuleLoad(() => import("../models/models-page"));
export const loadSamplePickerModule = cachedModuleLoad(
  () => import("../library/song-sample-picker-dialog"),
);
export const loadProjectsModule = cachedModuleLoad(
  () => import("../collections/projects/project-pages"),
);
export const loadPlaylistsModule = cachedModuleLoad(
  () => import("../collections/playlists/playlists-page"),
);
export const loadSettingsModule = cachedModuleLoad(() => import("../settings/settings-page"));
export const loadAudiogramModule = cachedModuleLoad(
  () => import("../editor/audiogram/audiogram-page"),
);
export const loadJamModule = cachedModuleLoad(() => import("../instruments/jam/jam-page"));
export const loadColliderModule = cachedModuleLoad(
  () => import("../instruments/collider/collider-page"),
);
export const loadVorelModule = cachedModuleLoad(() => import("../instruments/vorel/vorel-page"));
export const loadAboutModule = cachedModuleLoad(() => import("../secondary/about-page"));
export const loadDocumentationModule = cachedModuleLoad(
  () => import("../secondary/documentation/documentation-page"),
);
export const loadFeedbackModule = cachedModuleLoad(
  () => import("../secondary/feedback/feedback-page"),
);
export const loadLicensesModule = cachedModuleLoad(
  () => import("../secondary/licenses/licenses-page"),
);
export const loadEditorSpikeModule = cachedModuleLoad(
  () => import("../editor/self-test/editor-spike-page"),
);
export const loadRecentGenerationsModule = cachedModuleLoad(
  () => import("./titlebar-panels/recent-generations-panel"),
);

export const GENERATED_AUDIO_ROUTE_LOADERS = {
  sample: pagesWithComposer("sample"),
  "sound-fx": pagesWithComposer("sound-fx"),
  tone: pagesWithComposer("tone"),
  song: pagesWithComposer("song"),
};

const ROUTE_MODULES: [path: RegExp, load: ModuleLoader<unknown>][] = [
  [/^\/songs$/, GENERATED_AUDIO_ROUTE_LOADERS.song.loadLibrary],
  [/^\/samples$/, GENERATED_AUDIO_ROUTE_LOADERS.sample.loadLibrary],
  [/^\/sound-fx$/, GENERATED_AUDIO_ROUTE_LOADERS["sound-fx"].loadLibrary],
  [/^\/tones$/, GENERATED_AUDIO_ROUTE_LOADERS.tone.loadLibrary],
  [/^\/instruments$/, loadLibraryModule],
  [/^\/projects$/, loadProjectsModule],
  [/^\/playlists$/, loadPlaylistsModule],
  [/\/create$/, loadCreateModule],
  [/^\/models$/, loadModelsModule],
  [/^\/settings$/, loadSettingsModule],
];

/** For a link under the pointer or the focus: its page is there by the time of the click. */
export function preloadRouteModule(path: string) {
  const match = ROUTE_MODULES.find(([pattern]) => pattern.test(path));
  if (match) preload(match[1]);
}

function pagesWithComposer(kind: ComposedKind) {
  return {
    loadLibrary: withComposer(kind, loadLibraryModule),
    loadCreate: withComposer(kind, loadCreateModule),
    loadEditor: EDITOR_LOADERS[kind],
  };
}
