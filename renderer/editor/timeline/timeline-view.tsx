/*
 * Draws a clip within the full width of its source and lets the user seek, and trim where an
 * interaction is provided. `TimelineView` owns the scrolling frame and its CSS variables; `Track`
 * converts samples to pixels and lays out waveform, header, handles and playhead. Zoom and clip
 * changes go through React, whereas playback time is written straight to the elements. Pointer
 * presses travel the other way, from pixels to a time for the interaction.
 */
import {
  type ComponentProps,
  type CSSProperties,
  createContext,
  type PointerEvent,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { formatPlaybackClock } from "../../../shared/playback-clock";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { cn } from "../../ui/class-names";
import { EDITOR_CLIP_HEADER_HEIGHT } from "../editor-sizes";
import { useSourcePeaks } from "./clip-peaks";
import { useTimeline, useTimelineClip, useTimelineState } from "./timeline-provider";
import { paintWaveform } from "./waveform-painter";
import type { GeneratedAudioWaveformTheme } from "./waveform-theme";

export type ClipEdge = "left" | "right";

/** What makes the view more than a picture. Without it, a clip has no handles. */
export interface TimelineInteraction {
  /**
   * These props are spread last onto the handle, so a `className` or `style` among them would
   * replace the handle's own.
   */
  handleProps(edge: ClipEdge): ComponentProps<"div">;
  /** The waveform was pressed at this time. */
  seek(time: number): void;
}

/**
 * Null by default: presses on the waveform then do nothing and no handles are drawn.
 */
export const TimelineInteractionContext = createContext<TimelineInteraction | null>(null);

interface TimelineViewProps {
  /** Of one channel, in pixels. */
  waveHeight: number;
  /** Keep the same object while the colours stay. */
  theme: GeneratedAudioWaveformTheme;
}

const HANDLE_WIDTH_PX = 24;

/**
 * The clip at its place in its source, without a time scale. A frame around it may set
 * `--tolmira-waveform-padding`, the room above and below the waveform.
 */
export function TimelineView({ waveHeight, theme }: TimelineViewProps) {
  const timeline = useTimeline();
  const { clip } = useTimelineClip();
  // State and not a ref, because `Track` needs the element itself and can be rendered only once it
  // exists.
  const [scrollContainer, setScrollContainer] = useState<HTMLElement | null>(null);
  useLayoutEffect(() => {
    timeline.scrollContainer = scrollContainer;
  }, [timeline, scrollContainer]);

  // One or two rows. Precomputed peaks decide before the audio buffer does, and a clip with
  // neither gets one row.
  const rows = Math.min(2, clip.waveformData?.channels ?? clip.audioBuffer?.numberOfChannels ?? 1);
  // The classes below take their colours and sizes from these variables. With two rows of 60 px
  // and no padding, the height is the header plus 120 px.
  const style = {
    "--mark": `var(--tolmira-waveform-accent, ${theme.playheadColor})`,
    "--surface": theme.backgroundColor,
    "--ink": theme.textColor,
    "--header": `${EDITOR_CLIP_HEADER_HEIGHT}px`,
    "--padding": "var(--tolmira-waveform-padding, 0px)",
    height: `calc(var(--header) + 2 * var(--padding) + ${rows * waveHeight}px)`,
  };
  return (
    <div
      ref={setScrollContainer}
      data-slot="timeline"
      style={style}
      // The scroll bar takes the place of the lower padding.
      className="select-none overflow-x-auto overflow-y-hidden overscroll-x-contain bg-(color:--surface) [&::-webkit-scrollbar]:h-2"
    >
      {scrollContainer && <Track {...{ clip, scrollContainer, waveHeight, theme }} />}
    </div>
  );
}

interface TrackProps extends TimelineViewProps {
  clip: TimelineClip;
  scrollContainer: HTMLElement;
}

function Track({ clip, scrollContainer, waveHeight, theme }: TrackProps) {
  const timeline = useTimeline();
  const { samplesPerPixel } = useTimelineState();
  const interaction = useContext(TimelineInteractionContext);
  const peaks = useSourcePeaks(clip);
  const canvas = useRef<HTMLCanvasElement>(null);
  // This and `played` are moved by hand on each time update, so playback doesn't render the track
  // again.
  const playhead = useRef<HTMLDivElement>(null);
  const played = useRef<HTMLDivElement>(null);

  // Rounded up, so a last partial pixel has room and the right edge of a clip that lies within its
  // source never passes this width.
  const sourceWidth = Math.ceil(clip.sourceDurationSamples / samplesPerPixel);
  const left = Math.round(clip.startSample / samplesPerPixel);
  // The end is rounded, not the width, so the edge stays at its true place. At 100 samples per
  // pixel, a start and duration of 130 give 1 and 3; adding a rounded width would end at 2.
  const right = Math.round((clip.startSample + clip.durationSamples) / samplesPerPixel);

  // Paints the whole source, so neither edge is a dependency: a trim only moves the clip path over
  // a finished picture. A new `theme` object does repaint.
  useLayoutEffect(() => {
    // Comes before the check for peaks, so a zoom is finished even when there is no waveform to
    // paint.
    timeline.finishZoom();
    if (!canvas.current || !peaks) return;
    // What the painter returns serves as the effect's cleanup, before the next painting and on
    // unmount.
    return paintWaveform(canvas.current, scrollContainer, {
      peaks,
      secondsPerPixel: samplesPerPixel / timeline.sampleRate,
      widthPx: sourceWidth,
      waveHeightPx: waveHeight,
      fill: theme.waveFillColor,
    });
  }, [timeline, scrollContainer, peaks, samplesPerPixel, sourceWidth, waveHeight, theme]);

  // Follows the time again whenever an edge or the zoom changes, since the callback holds the
  // pixel positions of one render.
  useLayoutEffect(
    () =>
      timeline.followTime((time) => {
        // Sound that ran past the right edge would be a fault, and a fault has to show.
        const x = Math.max(left, (time * timeline.sampleRate) / samplesPerPixel);
        playhead.current?.style.setProperty("translate", `${x}px`);
        // The share of the clip already played: with edges at 100 and 300, x = 150 gives 0.25. `x`
        // is never less than `left`, so the scale can't turn negative, and the 1 prevents a
        // division by zero for a clip with no width.
        played.current?.style.setProperty("scale", `${(x - left) / (right - left || 1)} 1`);
      }),
    [timeline, left, right, samplesPerPixel],
  );

  function seek({ button, target, currentTarget, clientX }: PointerEvent) {
    // Handles lie inside the track, so their presses bubble up to here and must not seek as well.
    if (button !== 0 || (target as Element).closest("[data-boundary-edge]")) return;
    // The track's rectangle moves with the scrolling, so the difference is a position in the
    // source however far the view is scrolled.
    interaction?.seek(timeline.timeAt(clientX - currentTarget.getBoundingClientRect().left));
  }

  // The canvas lies in the coordinates of the source and is clipped to the kept part. Handles and
  // playhead are outside that clipped box, so they stay visible beyond the clip's edges.
  return (
    <div
      onPointerDown={seek}
      style={{ width: sourceWidth }}
      className="relative isolate h-full min-w-full overflow-clip"
    >
      <CutAway style={{ left: 0, width: left }} />
      <CutAway style={{ left: right, width: sourceWidth - right }} />
      <div
        style={{ left: sourceWidth }}
        className="absolute inset-y-0 right-0 bg-(color:--ink)/3"
      />
      <div data-clip-container style={{ left, width: right - left }} className="absolute inset-y-0">
        <ClipHeader clip={clip} theme={theme} />
        <div
          ref={played}
          style={{ background: theme.waveProgressColor }}
          className="pointer-events-none absolute inset-x-0 top-(--header) bottom-0 origin-left opacity-45 will-change-transform"
        />
        {interaction &&
          (["left", "right"] as const).map((edge) => (
            <Handle
              key={edge}
              edge={edge}
              clipWidth={right - left}
              data-clip-id={clip.id}
              {...interaction.handleProps(edge)}
            />
          ))}
      </div>
      <div
        style={{ clipPath: `inset(0 calc(100% - ${right}px) 0 ${left}px)` }}
        className="pointer-events-none absolute inset-0"
      >
        <canvas
          ref={canvas}
          hidden={!peaks}
          className="absolute top-[calc(var(--header)+var(--padding))] max-w-none animate-fade-in"
        />
      </div>
      <div
        ref={playhead}
        data-playhead
        className="pointer-events-none absolute inset-y-0 left-0 z-110 w-px bg-(color:--mark) will-change-transform before:absolute before:top-(--header) before:-left-1 before:h-1.5 before:w-[9px] before:bg-inherit before:[clip-path:polygon(0_0,100%_0,50%_100%)]"
      />
    </div>
  );
}

/** A stretch of the source that the trim leaves out. */
function CutAway({ style }: { style: CSSProperties }) {
  return (
    <div
      style={style}
      className="absolute inset-y-0 bg-(color:--ink)/3 bg-[repeating-linear-gradient(135deg,currentColor_0_1.5px,transparent_1.5px_7px)] text-(color:--ink)/5"
    />
  );
}

/**
 * The label sticks to the left of the view while its clip scrolls past. It shows the kept
 * duration, not that of the source, and so changes during a trim.
 */
function ClipHeader({ clip, theme }: Pick<TrackProps, "clip" | "theme">) {
  return (
    <div
      data-clip-id={clip.id}
      tabIndex={-1}
      aria-hidden
      style={{ background: theme.clipHeaderBackgroundColor, borderColor: theme.borderColor }}
      className="pointer-events-none flex h-(--header) items-center overflow-clip border-b"
    >
      <span className="sticky left-0 flex gap-2 whitespace-nowrap px-3.5 font-medium text-(color:--ink) text-[0.6875rem] tabular-nums">
        {clip.name}
        <span style={{ color: theme.textColorMuted }} className="font-normal">
          {formatPlaybackClock(clip.durationSamples / clip.sampleRate)}
        </span>
      </span>
    </div>
  );
}

interface HandleProps extends ComponentProps<"div"> {
  edge: ClipEdge;
  clipWidth: number;
}

/** Lies inside the clip. Where that is too narrow for two, each sticks out on its own side. */
function Handle({ edge, clipWidth, ...props }: HandleProps) {
  // For a clip of 30 px this is 24 - 15 = 9: the left handle spans -9 to 15 and the right one 15
  // to 39, so they meet without overlapping. From 48 px on it is 0.
  const outset = Math.max(0, HANDLE_WIDTH_PX - clipWidth / 2);
  // `edge` doubles as the CSS property, so one handle hangs from the left side and the other from
  // the right. The grip and the edge line are shifted back by the outset, which keeps them on the
  // clip's true edge.
  const style = { width: HANDLE_WIDTH_PX, [edge]: -outset, "--outset": `${outset}px` };
  return (
    <div
      data-boundary-edge={edge}
      style={style}
      className={cn(
        "group absolute inset-y-0 z-120 cursor-ew-resize touch-none outline-none [--grip:var(--mark)] aria-pressed:[--grip:var(--ink)]",
        "from-(--mark)/30 after:absolute after:inset-y-0 after:w-1 after:bg-(color:--grip)",
        edge === "left"
          ? "after:left-(--outset) focus-visible:bg-linear-to-r aria-pressed:bg-linear-to-r"
          : "after:right-(--outset) focus-visible:bg-linear-to-l aria-pressed:bg-linear-to-l",
      )}
      {...props}
    >
      <span
        style={{ [edge]: outset }}
        className={cn(
          "absolute top-[calc(50%+var(--header)/2)] z-1 grid h-7 w-2.5 -translate-y-1/2 place-items-center bg-(color:--grip) outline-(color:--ink) transition-[height,width] duration-150 after:h-3 after:w-0.5 after:rounded-pill after:bg-(color:--surface)",
          "group-hover:h-9 group-hover:w-3 group-focus-visible:h-9 group-focus-visible:w-3 group-focus-visible:outline-2 group-focus-visible:outline-offset-1 group-aria-pressed:h-11 group-aria-pressed:w-3",
          edge === "left" ? "rounded-r-sm" : "rounded-l-sm",
        )}
      />
    </div>
  );
}
