export interface WaveformColors {
  waveColor: string;
  progressColor: string | CanvasGradient;
}

const BAR_WIDTH_PX = 2;
const BAR_GAP_PX = 2;
const HEIGHT_PX = 32;
/** In some themes the two colours are equally dark, and only this shows where the sound is. */
const UNPLAYED_OPACITY = 0.6;

/** A row of bars on a canvas that fills its container. The first channel points up, the last down. */
export class WaveformView {
  readonly #container: HTMLElement;
  readonly #canvas = document.createElement("canvas");
  #amplitudes: readonly Float32Array[] = [];
  #colors: WaveformColors | undefined;
  #bars: Path2D | undefined;
  #progress = 0;

  constructor(container: HTMLElement) {
    this.#container = container;
    this.#canvas.className = "pointer-events-none absolute inset-0 size-full animate-fade-in";
    container.append(this.#canvas);
  }

  setAmplitudes(amplitudes: readonly Float32Array[]) {
    this.#amplitudes = amplitudes;
    this.#bars = undefined;
    this.#draw();
  }

  /** Call it after a resize too: this is when the view looks at its container's width. */
  setColors(colors: WaveformColors) {
    this.#colors = colors;
    this.#draw();
  }

  setProgress(fraction: number) {
    const before = this.#playedPixels();
    this.#progress = fraction;
    if (this.#playedPixels() !== before) this.#paint();
  }

  destroy() {
    this.#canvas.remove();
  }

  #playedPixels() {
    return Math.round(this.#progress * this.#canvas.width);
  }

  #draw() {
    const width = devicePixelWidth(this.#container);
    if (!this.#bars || width !== this.#canvas.width) {
      this.#canvas.width = width;
      this.#canvas.height = Math.round(HEIGHT_PX * pixelRatio());
      this.#bars = undefined;
    }
    this.#paint();
  }

  #paint() {
    const context = this.#canvas.getContext("2d");
    if (!context || !this.#colors) return;
    const { width, height } = this.#canvas;
    const played = this.#playedPixels();
    this.#bars ??= barsOf(this.#amplitudes, width, height);
    context.clearRect(0, 0, width, height);
    for (const [color, opacity, from, to] of [
      [this.#colors.progressColor, 1, 0, played],
      [this.#colors.waveColor, played > 0 ? UNPLAYED_OPACITY : 1, played, width],
    ] as const) {
      context.save();
      context.beginPath();
      context.rect(from, 0, to - from, height);
      context.clip();
      context.globalAlpha = opacity;
      context.fillStyle = color;
      context.fill(this.#bars);
      context.restore();
    }
  }
}

export function devicePixelWidth(element: HTMLElement) {
  return Math.max(1, Math.round(element.clientWidth * pixelRatio()));
}

/** The loudest amplitude under each of `count` bars. */
export function barLevels(amplitudes: Float32Array, count: number) {
  return Float32Array.from({ length: count }, (_, bar) => {
    const first = Math.floor((bar * amplitudes.length) / count);
    const end = Math.max(first + 1, Math.floor(((bar + 1) * amplitudes.length) / count));
    let level = 0;
    for (let index = first; index < end; index++) level = Math.max(level, amplitudes[index] ?? 0);
    return level;
  });
}

function pixelRatio() {
  return Math.max(1, window.devicePixelRatio);
}

function barsOf(channels: readonly Float32Array[], width: number, height: number) {
  const bars = new Path2D();
  const barWidth = Math.round(BAR_WIDTH_PX * pixelRatio());
  const gap = Math.round(BAR_GAP_PX * pixelRatio());
  const count = Math.floor((width + gap) / (barWidth + gap));
  const [upper, lower = upper] = channels.map((amplitudes) => barLevels(amplitudes, count));
  if (!upper || !lower) return bars;

  const loudest = Math.max(...upper, ...lower) || 1;
  // Silence keeps a dot, so that the row shows how long the sound is.
  const reach = (level = 0) => Math.max(barWidth / 2, Math.round(((level / loudest) * height) / 2));
  for (let bar = 0; bar < count; bar++) {
    const [up, down] = [reach(upper[bar]), reach(lower[bar])];
    bars.roundRect(bar * (barWidth + gap), height / 2 - up, barWidth, up + down, barWidth);
  }
  return bars;
}
