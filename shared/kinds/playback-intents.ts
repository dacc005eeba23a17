import type { PlaybackIntent } from "./generated-audio-recipes";

export function playbackIntentLabel(intent: PlaybackIntent) {
  return intent === "loop" ? "Loop" : "One-shot";
}

export const PLAYBACK_INTENT_FILTERS = [
  { id: "all", label: "All" },
  { id: "loop", label: playbackIntentLabel("loop") },
  { id: "one-shot", label: playbackIntentLabel("one-shot") },
];

export function matchesPlaybackIntentFilter(label: string, intent: PlaybackIntent | null) {
  const id = PLAYBACK_INTENT_FILTERS.find((filter) => filter.label === label)?.id;
  return id === "all" || id === intent;
}
