import type { AudiogramPalette } from "../audiogram-design";
import { formatPlaybackClock } from "../playback-clock";
import type { AudiogramBox, AudiogramLayout } from "./layout";

// How an audiogram is painted. The preview and the video both go by this, so that they agree.
// Everything on the background is white, of some opacity.

export interface AudiogramTextLook {
  weight: number;
  opacity: number;
  lineHeight: number;
  letterSpacingEm: number;
}

export const AUDIOGRAM_TEXT_LOOKS = {
  brandName: { weight: 600, opacity: 0.85, lineHeight: 1, letterSpacingEm: 0 },
  badge: { weight: 600, opacity: 0.8, lineHeight: 1, letterSpacingEm: 0 },
  title: { weight: 600, opacity: 1, lineHeight: 1.04, letterSpacingEm: -0.045 },
  subtitle: { weight: 400, opacity: 0.85, lineHeight: 1.08, letterSpacingEm: 0 },
  time: { weight: 500, opacity: 0.9, lineHeight: 1, letterSpacingEm: 0 },
} satisfies Record<string, AudiogramTextLook>;

export const AUDIOGRAM_OPACITIES = { mark: 0.85, badge: 0.1, unplayedBar: 0.35 };

export const AUDIOGRAM_BRAND_NAME = "Tolmira";

export const white = (opacity: number) => `rgba(255, 255, 255, ${opacity})`;

/** A circle of light that fades to its rim. Only a gradient has one. */
export function audiogramGlow(
  { start, end }: AudiogramPalette,
  { width, height }: AudiogramLayout,
) {
  if (start.toLowerCase() === end.toLowerCase()) return null;
  return { x: width * 0.75, y: height * 0.2, radius: Math.max(width, height) * 0.6, opacity: 0.16 };
}

/** As a share of the bar row's height. Silence still shows. */
export const audiogramBarHeight = (value: number) => Math.max(0.04, value);

/** The playhead at the start of the bar row. It travels the row's width. */
export function audiogramPlayhead({ width: frameWidth, waveform }: AudiogramLayout): AudiogramBox {
  const width = Math.max(2, frameWidth * 0.0035);
  const overhang = waveform.height * 0.07;
  const height = waveform.height + 2 * overhang;
  return { x: waveform.x - width / 2, y: waveform.y - overhang, width, height };
}

export function audiogramTimeBox({ width, timeBaselineY, timeFontSize }: AudiogramLayout) {
  const y = timeBaselineY - timeFontSize;
  return { x: width * 0.08, y, width: width * 0.84, height: timeFontSize };
}

export function audiogramTimeText(playbackFraction: number, durationSeconds: number) {
  const elapsedSeconds = durationSeconds * playbackFraction;
  return `${formatPlaybackClock(elapsedSeconds)} / ${formatPlaybackClock(durationSeconds)}`;
}
