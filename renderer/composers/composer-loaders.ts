import { cachedModuleLoad, type ModuleLoader } from "../page-kit/lazy-component";
import type { ComposedKind } from "./drafts";

export const COMPOSER_LOADERS = {
  sample: cachedModuleLoad(() => import("./kinds/sample-composer")),
  "sound-fx": cachedModuleLoad(() => import("./kinds/sound-fx-composer")),
  tone: cachedModuleLoad(() => import("./kinds/tone-composer")),
  song: cachedModuleLoad(() => import("./songs/song-composers")),
};

/** A page arrives together with its composer. One that fails says so in its own place. */
export function withComposer<Module>(kind: ComposedKind, loadPage: ModuleLoader<Module>) {
  return cachedModuleLoad(async () => {
    const [page] = await Promise.all([loadPage(), COMPOSER_LOADERS[kind]().catch(() => {})]);
    return page;
  });
}
