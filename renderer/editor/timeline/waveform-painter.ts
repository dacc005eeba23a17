import { clamp } from "../../../shared/clamp";
import { levelsOfBars, type SourcePeaks } from "./clip-peaks";
import type { GeneratedAudioWaveformTheme } from "./waveform-theme";

interface WaveformPicture {
  peaks: SourcePeaks;
  secondsPerPixel: number;
  /** Of the whole source, at this zoom. */
  widthPx: number;
  /** Of one channel. */
  waveHeightPx: number;
  fill: GeneratedAudioWaveformTheme["waveFillColor"];
}

const BAR_WIDTH_PX = 2;
const BAR_GAP_PX = 2;
/** The canvas is this many views wide, so that a scroll finds its bars drawn already. */
const VIEWS_DRAWN = 2;

/**
 * Draws the bars of a whole source, but only around the stretch that is in view. The canvas lies
 * in the scrolled content and moves in jumps. It knows nothing of the trim: a drag draws nothing.
 * Answers the function that stops it following the view.
 */
export function paintWaveform(
  canvas: HTMLCanvasElement,
  scrollContainer: HTMLElement,
  picture: WaveformPicture,
) {
  let grid: BarGrid | undefined;
  let drawn = { left: 0, right: 0 };

  function follow() {
    const ratio = Math.max(1, window.devicePixelRatio);
    if (grid?.ratio !== ratio) {
      grid = barGrid(picture, ratio);
      drawn = { left: 0, right: 0 };
    }
    const total = Math.ceil(picture.widthPx * ratio);
    const view = scrollContainer.clientWidth * ratio;
    const left = scrollContainer.scrollLeft * ratio;
    const reserve = view / 8;
    const isCovered =
      drawn.left <= Math.max(0, left - reserve) &&
      drawn.right >= Math.min(total, left + view + reserve);
    if (isCovered) return;
    const width = Math.min(total, Math.ceil(view * VIEWS_DRAWN));
    const start = clamp(Math.round(left - (width - view) / 2), 0, total - width);
    drawn = { left: start, right: start + width };
    draw(canvas, picture, grid, drawn);
  }

  follow();
  const resizes = new ResizeObserver(follow);
  resizes.observe(scrollContainer);
  // Another screen can change the pixel ratio and leave the size as it was.
  const screen = window.matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`);
  screen.addEventListener("change", follow);
  scrollContainer.addEventListener("scroll", follow, { passive: true });
  return () => {
    resizes.disconnect();
    screen.removeEventListener("change", follow);
    scrollContainer.removeEventListener("scroll", follow);
  };
}

type BarGrid = ReturnType<typeof barGrid>;

/** In the device's pixels, so that every bar has sharp edges and the same width. */
function barGrid({ peaks, secondsPerPixel }: WaveformPicture, ratio: number) {
  const barWidth = Math.round(BAR_WIDTH_PX * ratio);
  const step = barWidth + Math.round(BAR_GAP_PX * ratio);
  const peaksPerBar = ((step / ratio) * secondsPerPixel) / peaks.secondsPerPeak;
  const rows = peaks.amplitudes.slice(0, 2).map((channel) => levelsOfBars(channel, peaksPerBar));
  return { ratio, barWidth, step, rows };
}

function draw(
  canvas: HTMLCanvasElement,
  { widthPx, waveHeightPx, fill }: WaveformPicture,
  { ratio, barWidth, step, rows }: BarGrid,
  { left, right }: { left: number; right: number },
) {
  const rowHeight = Math.round(waveHeightPx * ratio);
  canvas.width = right - left;
  canvas.height = rowHeight * rows.length;
  canvas.style.left = `${left / ratio}px`;
  canvas.style.width = `${canvas.width / ratio}px`;
  canvas.style.height = `${canvas.height / ratio}px`;
  const context = canvas.getContext("2d");
  if (!context) return;

  context.translate(-left, 0);
  if (typeof fill === "string") context.fillStyle = fill;
  else {
    const gradient = context.createLinearGradient(0, 0, widthPx * ratio, 0);
    for (const { offset, color } of fill) gradient.addColorStop(offset, color);
    context.fillStyle = gradient;
  }
  context.beginPath();
  rows.forEach((levels, row) => {
    const middle = Math.round((row + 0.5) * rowHeight);
    const end = Math.min(levels.length, Math.ceil(right / step));
    for (let bar = Math.floor(left / step); bar < end; bar++) {
      // Silence keeps a dot, and full scale a hair of air between the channels.
      const reach = Math.max(barWidth / 2, (levels[bar] ?? 0) * (rowHeight / 2 - ratio));
      context.roundRect(bar * step, middle - reach, barWidth, 2 * reach, barWidth);
    }
  });
  context.fill();
}
