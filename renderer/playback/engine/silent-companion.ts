import { createPcm16WaveHeader } from "../../../shared/wave-header";

/**
 * The system offers its media keys only to a page that plays a media element. While the sound
 * comes from an audio graph, this element plays silence beside it.
 */
export interface SilentCompanion {
  element: Pick<HTMLAudioElement, "play" | "pause" | "paused" | "onpause" | "onerror">;
  dispose(): void;
}

export function createSilentCompanion(): SilentCompanion {
  const url = URL.createObjectURL(silentWavBlob());
  const element = new Audio(url);
  element.loop = true;
  return {
    element,
    dispose() {
      element.onpause = null;
      element.onerror = null;
      unloadAudioElement(element, url);
    },
  };
}

/** Makes an element let go of the data behind its object URL. */
export function unloadAudioElement(element: HTMLAudioElement, url: string) {
  element.pause();
  element.removeAttribute("src");
  element.load();
  URL.revokeObjectURL(url);
}

const SAMPLE_RATE_HZ = 8000;
/** Browsers take anything shorter than five seconds for a sound effect and offer no media keys. */
const SECONDS = 10;

function silentWavBlob() {
  const frameCount = SAMPLE_RATE_HZ * SECONDS;
  const header = createPcm16WaveHeader(SAMPLE_RATE_HZ, 1, frameCount);
  return new Blob([header, new Int16Array(frameCount)], { type: "audio/wav" });
}
