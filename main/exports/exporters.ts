/*
 * Puts both exporters behind a loader that imports their modules only when it runs, while
 * `loadedExporters` reads `loaded` without starting it.
 */
import { onDemand } from "../frame/on-demand";

export const exporters = onDemand(async () => {
  const { GeneratedAudioExporter } = await import("./generated-audio-exporter");
  const { AudiogramExporter } = await import("./audiogram/audiogram-exporter");
  return { audio: new GeneratedAudioExporter(), audiogram: new AudiogramExporter() };
});

/** What quitting must wait for. */
export function loadedExporters() {
  return Object.values(exporters.loaded ?? []);
}
