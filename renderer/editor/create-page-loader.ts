import { cachedModuleLoad } from "../page-kit/lazy-component";

// Apart from `editor-loaders`, which the create page itself imports.
export const loadCreateModule = cachedModuleLoad(() => import("./create-page"));
