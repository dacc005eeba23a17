/*
 * Renders the play button, the seek slider, an error line and a short text, without any playback
 * state of its own. Clicks and keys on the slider are turned into times within the trim and handed
 * to the owner through onSeek. The slider element is passed back to the waveform hook, which draws
 * into it and updates its value outside React's rendering. That is why the current time is asked
 * for through a function when a key is pressed.
 */
import { Pause, Play } from "lucide-react";
import type { KeyboardEvent, MouseEvent } from "react";
import { clamp } from "../../../shared/clamp";
import { KIND_THEME_AREA_CLASSES } from "../../theme/area-classes";
import { cn } from "../../ui/class-names";
import { Spinner } from "../../ui/spinner";
import type { PreviewTrack } from "../engine/preview-track";
import { clampToView, type TrimBounds, timeAtFractionOfView } from "../engine/trim-view";
import type { CardWaveform } from "./use-card-waveform";

interface WaveformCardFaceProps {
  track: PreviewTrack;
  waveform: CardWaveform;
  meta?: string;
  active: boolean;
  pending: boolean;
  /**
   * Presses are ignored while this is set, but the button is only marked as disabled. It is truly
   * disabled only when the track has no valid bounds.
   */
  disabled?: boolean;
  playbackError?: string | null;
  getCurrentTime(): number;
  onToggle(): void;
  onSeek(time: number): void;
}

/** What a waveform card looks like, whoever makes its sound. */
export function WaveformCardFace({
  track,
  waveform,
  meta,
  active,
  pending,
  disabled,
  playbackError,
  getCurrentTime,
  onToggle,
  onSeek,
}: WaveformCardFaceProps) {
  const { attach, bounds, loading } = waveform;
  // showTime exists only once both the drawing and the bounds do, so it serves as the test for a
  // usable slider.
  const ready = waveform.showTime !== null;
  // A waveform error hides a playback error, so at most one message is shown.
  const error = waveform.error ?? playbackError;

  function seekToPointer({ clientX, currentTarget }: MouseEvent) {
    // currentTarget is the slider itself, even when the click lands on something drawn inside it.
    const { left, width } = currentTarget.getBoundingClientRect();
    // An element without width would cause a division by zero. A click at 150 px on a slider that
    // begins at 100 and is 200 wide gives the fraction 0.25.
    if (ready && bounds && width > 0)
      onSeek(timeAtFractionOfView(bounds, (clientX - left) / width));
  }

  function seekByKey(event: KeyboardEvent) {
    if (!ready || !bounds) return;
    const time = timeAfterKey(event.key, bounds, getCurrentTime());
    // Other keys leave before preventDefault, so Tab and the rest keep their usual effect.
    if (time === undefined) return;
    event.preventDefault();
    // An arrow step can pass the trim's edge: from 2.1 s in a trim of 2 to 6 s, ArrowLeft gives
    // 1.85, which is brought back to 2.
    onSeek(clampToView(bounds, time));
  }

  return (
    <div
      data-slot="waveform-card"
      data-active={active || undefined}
      className="flex min-w-0 items-center gap-3"
    >
      <button
        type="button"
        aria-label={`${active ? "Pause" : "Play"} ${track.title}`}
        disabled={!bounds}
        // Unlike a disabled button, this one keeps the focus while its audio loads.
        aria-disabled={disabled || undefined}
        onClick={disabled ? undefined : onToggle}
        className={cn(
          KIND_THEME_AREA_CLASSES[track.projectKind],
          // A press that began on the spinner would be lost when the spinner goes before it ends.
          "*:pointer-events-none",
          "grid size-10 shrink-0 place-items-center rounded-pill bg-(color:--owner-action-background) bg-(image:--owner-surface-image) text-(color:--owner-action-foreground) transition-[scale,filter,background-color] *:col-start-1 *:row-start-1 enabled:active:scale-95 enabled:hover:scale-105 enabled:hover:bg-(color:--owner-action-hover-background) enabled:hover:brightness-(--owner-action-hover-brightness) disabled:opacity-40",
        )}
      >
        <TransportIcon active={active} waiting={(pending || loading) && !error} />
      </button>

      <div className="min-w-0 flex-1">
        <div
          ref={attach}
          role="slider"
          tabIndex={ready ? 0 : -1}
          aria-label={`Seek ${track.title}`}
          aria-valuemin={bounds?.startSeconds ?? 0}
          aria-valuemax={bounds?.endSeconds ?? 0}
          aria-valuenow={bounds?.startSeconds ?? 0}
          aria-disabled={!ready}
          onClick={seekToPointer}
          onKeyDown={seekByKey}
          className={cn(
            "relative rounded-xs",
            // Where no waveform can be drawn, the reason takes its place.
            waveform.error ? "h-px" : "h-[32px]",
            ready && "cursor-pointer",
          )}
        />
        {error && <CardProblem>{error}</CardProblem>}
      </div>

      {meta && <span className="shrink-0 text-muted-foreground text-xs tabular-nums">{meta}</span>}
    </div>
  );
}

/**
 * The text is cut off after two lines, so the title attribute carries all of it.
 */
export function CardProblem({ children }: { children: string }) {
  return (
    <p role="alert" title={children} className="flex gap-1.5 text-foreground text-xs/4">
      <span className="mt-[0.3125rem] size-1.5 shrink-0 rounded-pill bg-error" />
      <span className="line-clamp-2">{children}</span>
    </p>
  );
}

/** A wait too short to notice never shows its spinner. */
function TransportIcon({ active, waiting }: { active: boolean; waiting: boolean }) {
  // While waiting, the icon stays mounted and begins to fade only after 200 ms, so a shorter wait
  // leaves it unchanged.
  const Icon = active ? Pause : Play;
  return (
    <>
      <Icon
        className={cn(
          "size-4 fill-current",
          !active && "translate-x-px",
          waiting && "animate-[fade-out_100ms_200ms_forwards]",
        )}
      />
      {waiting && (
        <span className="animate-late">
          <Spinner />
        </span>
      )}
    </>
  );
}

function timeAfterKey(key: string, { startSeconds, endSeconds }: TrimBounds, time: number) {
  // A step is a twentieth of the trim, held between 0.25 and 5 s. A trim of 4 s gives 0.2, raised
  // to 0.25; 60 s gives 3; 200 s gives 10, lowered to 5.
  const step = clamp((endSeconds - startSeconds) / 20, 0.25, 5);
  // A key that is not in this table gives undefined, which the caller takes as not meant for the
  // slider.
  return { Home: startSeconds, End: endSeconds, ArrowLeft: time - step, ArrowRight: time + step }[
    key
  ];
}
