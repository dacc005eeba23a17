// The editor's sizes, in CSS pixels, and its zoom levels, in samples per pixel.

export const EDITOR_WAVE_HEIGHT = 40;
export const EDITOR_CLIP_HEADER_HEIGHT = 22;
/** Above the waveform, and again below it. */
export const EDITOR_WAVEFORM_PADDING = 8;
export const EDITOR_TOOLBAR_HEIGHT = 36;
export const EDITOR_TOOLBAR_GAP = 10;
/** Top and bottom together. */
const EDITOR_FRAME_BORDER = 2;
const EDITOR_FIT_MARGIN = 2;
const EDITOR_ZOOM_FACTOR = 1.25;

export interface EditorZoomLayout {
  /** The level that fits the whole length into the width. */
  samplesPerPixel: number;
  /** From the finest to the coarsest. */
  zoomLevels: number[];
}

function editorWaveformRows(channelCount: number | null) {
  return channelCount === 1 ? 1 : 2;
}

/** Of the waveform's frame alone. */
export function generatedAudioEditorHeight(channelCount: number | null) {
  const waves = editorWaveformRows(channelCount) * EDITOR_WAVE_HEIGHT;
  return waves + EDITOR_CLIP_HEADER_HEIGHT + 2 * EDITOR_WAVEFORM_PADDING + EDITOR_FRAME_BORDER;
}

/** With the toolbar under it. */
export function generatedAudioEditorFrameHeight(channelCount: number | null) {
  return EDITOR_TOOLBAR_HEIGHT + EDITOR_TOOLBAR_GAP + generatedAudioEditorHeight(channelCount);
}

export function editorZoomLayout(
  lengthSamples: number,
  widthPx: number,
  minimum: number,
): EditorZoomLayout | null {
  const fit = samplesPerPixelToFit(lengthSamples, widthPx, minimum);
  const allInOnePixel = samplesPerPixelToFit(lengthSamples, EDITOR_FIT_MARGIN + 1, minimum);
  if (fit === null || allInOnePixel === null) return null;
  const levels = new Set([...zoomLevelLadder(minimum, allInOnePixel), fit]);
  return { samplesPerPixel: fit, zoomLevels: [...levels].sort((a, b) => a - b) };
}

/** The finest of the levels that shows the whole length. */
export function fitSamplesPerPixel(
  lengthSamples: number,
  widthPx: number,
  zoomLevels: readonly number[],
) {
  const fit = samplesPerPixelToFit(lengthSamples, widthPx, 1);
  return fit === null ? null : (zoomLevels.find((level) => level >= fit) ?? null);
}

function samplesPerPixelToFit(lengthSamples: number, widthPx: number, minimum: number) {
  const usablePx = Math.floor(widthPx) - EDITOR_FIT_MARGIN;
  const isPositive = (value: number) => Number.isFinite(value) && value > 0;
  if (![lengthSamples, usablePx, minimum].every(isPositive) || !Number.isSafeInteger(minimum)) {
    return null;
  }
  return Math.max(minimum, Math.ceil(lengthSamples / usablePx));
}

function zoomLevelLadder(minimum: number, maximum: number) {
  const levels = [minimum];
  for (let level = minimum; level < maximum; levels.push(level)) {
    level = Math.min(maximum, Math.max(level + 1, Math.round(level * EDITOR_ZOOM_FACTOR)));
  }
  return levels;
}
