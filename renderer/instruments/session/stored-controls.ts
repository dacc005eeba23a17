/*
 * Picks the live controls out of an instrument's settings.
 */
import type { LiveControls } from "../../../shared/instruments/live-controls";

/** The controls among an instrument's settings. No page ever mutes. */
export function liveControlsFromSettings(settings: Omit<LiveControls, "muted">): LiveControls {
  // Fields are named rather than spread, because the settings object may carry others, which would
  // then travel along with the controls.
  return {
    temperature: settings.temperature,
    topK: settings.topK,
    promptStrength: settings.promptStrength,
    noteStrength: settings.noteStrength,
    drumStrength: settings.drumStrength,
    drumless: settings.drumless,
    volumeDb: settings.volumeDb,
    muted: false,
    bufferFrames: settings.bufferFrames,
    autoStrumEnabled: settings.autoStrumEnabled,
  };
}
