import { AudiogramExporter } from "./audiogram/audiogram-exporter";
import { GeneratedAudioExporter } from "./generated-audio-exporter";

export const generatedAudioExporter = new GeneratedAudioExporter();
export const audiogramExporter = new AudiogramExporter();

/** What quitting must wait for. */
export const EXPORTERS = [generatedAudioExporter, audiogramExporter];
