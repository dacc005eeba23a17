/*
 * Loads the variation editor's module on demand, through a cached loader.
 */
import { cachedModuleLoad } from "../../page-kit/lazy-component";

export const loadGeneratedAudioVariationEditor = cachedModuleLoad(
  () => import("./variation-editor"),
);
