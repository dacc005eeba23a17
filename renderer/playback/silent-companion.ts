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
const BYTES_PER_FRAME = 2;
/** Browsers take anything shorter than five seconds for a sound effect and offer no media keys. */
const SECONDS = 10;
const HEADER_BYTES = 44;

function silentWavBlob() {
  const dataBytes = SAMPLE_RATE_HZ * SECONDS * BYTES_PER_FRAME;
  const bytes = new Uint8Array(HEADER_BYTES + dataBytes);
  const view = new DataView(bytes.buffer);
  const write = (offset: number, text: string) => bytes.set(new TextEncoder().encode(text), offset);
  write(0, "RIFF");
  view.setUint32(4, bytes.length - 8, true);
  write(8, "WAVEfmt ");
  view.setUint32(16, 16, true); // size of the format chunk
  view.setUint16(20, 1, true); // PCM
  view.setUint16(22, 1, true); // mono
  view.setUint32(24, SAMPLE_RATE_HZ, true);
  view.setUint32(28, SAMPLE_RATE_HZ * BYTES_PER_FRAME, true);
  view.setUint16(32, BYTES_PER_FRAME, true);
  view.setUint16(34, BYTES_PER_FRAME * 8, true);
  write(36, "data");
  view.setUint32(40, dataBytes, true);
  return new Blob([bytes], { type: "audio/wav" });
}
