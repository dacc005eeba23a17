import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { withComposer } from "../composers/composer-loaders";
import type { ComposedKind } from "../composers/drafts";
import { cachedModuleLoad, type ModuleLoader, preload } from "../page-kit/lazy-component";
import { loadGeneratedAudioVariationEditor } from "./trim/variation-editor-loader";

const loadEditorModule = cachedModuleLoad(() => {
  // The page doesn't wait for its trim editor, but hardly ever goes without it.
  preload(loadGeneratedAudioVariationEditor);
  return import("./editor-page");
});

export const EDITOR_LOADERS = {
  sample: withComposer("sample", loadEditorModule),
  "sound-fx": withComposer("sound-fx", loadEditorModule),
  tone: withComposer("tone", loadEditorModule),
  song: withComposer("song", loadEditorModule),
};

export function preloadGeneratedAudioEditor(kind: GeneratedAudioProjectKind) {
  preload(EDITOR_LOADERS[kind]);
}

/** For a page that leads to the kind's editor. Returns the function that calls the load off. */
export function scheduleEditorPreload(kind: ComposedKind) {
  return preloadWhenIdle(EDITOR_LOADERS[kind]);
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
