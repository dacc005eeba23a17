import { useState } from "react";
import { cachedModuleLoad, lazyComponent } from "../../page-kit/lazy-component";
import type { AudioPreviewBarProps } from "./audio-preview-bar";
import { usePersistentPreview } from "./persistent-preview";

export const loadAudioPreviewBar = cachedModuleLoad(() => import("./audio-preview-bar"));

const LazyAudioPreviewBar = lazyComponent(loadAudioPreviewBar, (m) => m.AudioPreviewBar);

/** The bar's place in the layout. Its code, and the audio engine, stay out of the first load. */
export function PreviewBarSlot(props: AudioPreviewBarProps) {
  const hasTrack = usePersistentPreview().state.track !== null;
  const [needed, setNeeded] = useState(false);
  if (hasTrack && !needed) setNeeded(true);
  return needed && <LazyAudioPreviewBar {...props} fallback={null} />;
}
