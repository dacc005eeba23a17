import "@fontsource-variable/geist/wght.css";
import { type CSSProperties, memo, useEffect, useReducer, useSyncExternalStore } from "react";
import { fittedLines } from "../../../shared/audiogram/fitted-lines";
import {
  type AudiogramBox,
  type AudiogramLayout,
  audiogramLayout,
  UNTITLED_AUDIOGRAM,
} from "../../../shared/audiogram/layout";
import {
  AUDIOGRAM_BRAND_NAME,
  AUDIOGRAM_OPACITIES,
  type AudiogramTextLook,
  audiogramBarHeight,
  audiogramGlow,
  audiogramPlayhead,
  audiogramTimeBox,
  audiogramTimeText,
  AUDIOGRAM_TEXT_LOOKS as LOOKS,
  white,
} from "../../../shared/audiogram/look";
import {
  AUDIOGRAM_ASPECT_SPECS,
  type AudiogramAspect,
  type AudiogramPalette,
} from "../../../shared/audiogram-design";
import markUrl from "../../theme/marks/white.svg";
import { gradientImage } from "./backgrounds";
import type { PreviewPlayback } from "./preview-playback";

const FONT_FAMILY = '"Geist Variable", sans-serif';
/** Each keeps the frame within 54 % of the window's height. */
const MAX_WIDTHS = { vertical: "30vh", square: "54vh", landscape: "92vh" };
const WAITING_BAR = 0.16;

interface AudiogramPreviewProps {
  aspect: AudiogramAspect;
  palette: AudiogramPalette;
  badgeLabel: string;
  title: string;
  subtitle: string;
  /** Null until the peaks are there. */
  bars: number[] | null;
  playback: PreviewPlayback;
  /** In percent. */
  zoom: number;
}

/** The video as it will be: everything stands where the layout says, in shares of the frame. */
export const AudiogramPreview = memo(function AudiogramPreview({
  aspect,
  palette,
  badgeLabel,
  title,
  subtitle,
  bars,
  playback,
  zoom,
}: AudiogramPreviewProps) {
  useRedrawOnLoadedFont();
  const layout = audiogramLayout(aspect, title, badgeLabel);
  const text = (box: AudiogramBox, fontSize: number, look: AudiogramTextLook) =>
    textStyle(layout, box, fontSize, look);
  function fitted(words: string, box: AudiogramBox, largestSize: number, look: AudiogramTextLook) {
    const { size, lines } = measuredLines(words, box, largestSize, look);
    return <div style={text(box, size, look)}>{lines.join("\n")}</div>;
  }

  return (
    <div
      role="img"
      aria-label={`${AUDIOGRAM_ASPECT_SPECS[aspect].label} audiogram preview`}
      className="@container relative w-full select-none overflow-clip whitespace-pre rounded-lg shadow-floating transition-[scale] [direction:ltr] [font-feature-settings:normal] [text-rendering:geometricPrecision]"
      style={{
        aspectRatio: `${layout.width} / ${layout.height}`,
        maxWidth: MAX_WIDTHS[aspect],
        scale: zoom / 100,
        backgroundImage: gradientImage(palette),
        fontFamily: FONT_FAMILY,
      }}
    >
      <Glow palette={palette} layout={layout} />
      <img
        src={markUrl}
        alt=""
        draggable={false}
        className="object-contain object-top-left"
        style={{ ...placed(layout, layout.brand), opacity: AUDIOGRAM_OPACITIES.mark }}
      />
      <div style={text(layout.brandName, layout.brandFontSize, LOOKS.brandName)}>
        {AUDIOGRAM_BRAND_NAME}
      </div>
      <div
        className="items-center rounded-[100cqw]"
        style={{
          ...text(layout.badge, layout.badgeFontSize, LOOKS.badge),
          background: white(AUDIOGRAM_OPACITIES.badge),
        }}
      >
        {badgeLabel}
      </div>
      {fitted(title.trim() || UNTITLED_AUDIOGRAM, layout.title, layout.titleFontSize, LOOKS.title)}
      {fitted(subtitle, layout.subtitle, layout.subtitleFontSize, LOOKS.subtitle)}
      <AudiogramPreviewBars bars={bars} layout={layout} playback={playback} />
      <div
        className="tabular-nums"
        style={text(audiogramTimeBox(layout), layout.timeFontSize, LOOKS.time)}
      >
        <Clock playback={playback} />
      </div>
    </div>
  );
});

function Glow({ palette, layout }: { palette: AudiogramPalette; layout: AudiogramLayout }) {
  const glow = audiogramGlow(palette, layout);
  if (!glow) return null;
  const [radius, x, y] = [glow.radius, glow.x, glow.y].map((pixels) => scaled(layout, pixels));
  const light = `radial-gradient(circle ${radius} at ${x} ${y}, ${white(glow.opacity)}, ${white(0)})`;
  return <div className="absolute inset-0" style={{ backgroundImage: light }} />;
}

function AudiogramPreviewBars({
  bars,
  layout,
  playback,
}: Pick<AudiogramPreviewProps, "bars" | "playback"> & { layout: AudiogramLayout }) {
  const fraction = useSyncExternalStore(playback.subscribe, playback.getFraction);
  const row = placed(layout, layout.waveform);
  const playhead = audiogramPlayhead(layout);
  playhead.x += layout.waveform.width * fraction;
  return (
    <>
      <div style={{ ...row, opacity: AUDIOGRAM_OPACITIES.unplayedBar }}>
        <BarRow bars={bars} layout={layout} />
      </div>
      <div style={{ ...row, clipPath: `inset(0 ${(1 - fraction) * 100}% 0 0)` }}>
        <BarRow bars={bars} layout={layout} />
      </div>
      <div className="rounded-[100cqw] bg-white" style={placed(layout, playhead)} />
    </>
  );
}

/** A drawing: as boxes, bars this thin would snap to whole pixels and come out uneven. */
const BarRow = memo(function BarRow({
  bars,
  layout: { waveform, barCount, barWidth, barGap },
}: {
  bars: number[] | null;
  layout: AudiogramLayout;
}) {
  return (
    <svg aria-hidden viewBox={`0 0 ${waveform.width} ${waveform.height}`} className="size-full">
      {Array.from({ length: barCount }, (_, index) => {
        const height = waveform.height * audiogramBarHeight(bars?.[index] ?? WAITING_BAR);
        const x = index * (barWidth + barGap);
        const y = (waveform.height - height) / 2;
        const rx = Math.min(barWidth, height) / 2;
        return <rect key={x} x={x} y={y} width={barWidth} height={height} rx={rx} fill="white" />;
      })}
    </svg>
  );
});

function Clock({ playback }: { playback: PreviewPlayback }) {
  const fraction = useSyncExternalStore(playback.subscribe, playback.getFraction);
  return audiogramTimeText(fraction, playback.durationSeconds);
}

/** Measured at the video's size, so the lines break as they do there, however small the preview. */
function measuredLines(
  text: string,
  box: AudiogramBox,
  largestSize: number,
  look: AudiogramTextLook,
) {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return { size: largestSize, lines: [text] };
  context.font = `${look.weight} ${largestSize}px ${FONT_FAMILY}`;
  context.letterSpacing = `${look.letterSpacingEm * largestSize}px`;
  context.textRendering = "geometricPrecision";
  const measure = (line: string) => context.measureText(line).width;
  return fittedLines(text, box, { largestSize, ...look }, measure);
}

/** A script's font is fetched when its first letter shows, and measures otherwise than its stand-in. */
function useRedrawOnLoadedFont() {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    document.fonts?.addEventListener("loadingdone", redraw);
    return () => document.fonts?.removeEventListener("loadingdone", redraw);
  }, []);
}

function placed(layout: AudiogramLayout, { x, y, width, height }: AudiogramBox): CSSProperties {
  return {
    position: "absolute",
    left: `${(x / layout.width) * 100}%`,
    top: `${(y / layout.height) * 100}%`,
    width: `${(width / layout.width) * 100}%`,
    height: `${(height / layout.height) * 100}%`,
  };
}

function textStyle(
  layout: AudiogramLayout,
  box: AudiogramBox,
  fontSize: number,
  { weight, opacity, lineHeight, letterSpacingEm }: AudiogramTextLook,
): CSSProperties {
  return {
    ...placed(layout, box),
    display: "flex",
    flexDirection: "column",
    justifyContent: "center",
    fontSize: scaled(layout, fontSize),
    fontWeight: weight,
    lineHeight,
    letterSpacing: `${letterSpacingEm}em`,
    color: white(opacity),
  };
}

/** Video pixels as a length in the preview. */
function scaled(layout: AudiogramLayout, pixels: number) {
  return `${(pixels / layout.width) * 100}cqw`;
}
