/*
 * Draws the docked preview bar and turns its buttons, its slider and the space key into calls on
 * the persistent store. The outer component keeps a copy of what was shown last, because the store
 * drops its track at once on closing while the bar still has to slide out; the copy goes when the
 * slide says that the bar is hidden. The clock is fed by the store directly and writes its text
 * into the DOM, so running time does not render the bar.
 */
import {
  ArrowUpRight,
  Music,
  Repeat,
  SkipBack,
  SkipForward,
  Volume1,
  Volume2,
  VolumeX,
  X,
} from "lucide-react";
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { Link } from "react-router";
import { clamp } from "../../../shared/clamp";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { KIND_THEME_AREA_CLASSES } from "../../theme/area-classes";
import { Button, type ButtonProps } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Slider } from "../../ui/slider";
import { formatPlaybackTime } from "../cards/playback-time";
import { type PreviewTrack, trimSeconds } from "../engine/preview-track";
import { DockedCard } from "./docked-card";
import { type PreviewStatus, usePersistentPreview } from "./persistent-preview";
import type { PersistentPreviewStore } from "./preview-store";
import { subscribeSpaceShortcut } from "./space-shortcut";
import { useBarFocus } from "./use-bar-focus";
import { useBarSlide } from "./use-bar-slide";

export interface AudioPreviewBarProps {
  /** The layout's root, on which the bar notes how much room it takes. */
  layoutRef: RefObject<HTMLElement | null>;
}

/**
 * Unlike what the hook returns, the store and the track are not null here, so the parts of the bar
 * need no checks of their own.
 */
interface BarContent {
  store: PersistentPreviewStore;
  state: PreviewStatus;
  track: PreviewTrack;
}

/** The persistent player at the bottom of the window. */
export function AudioPreviewBar({ layoutRef }: AudioPreviewBarProps) {
  const { store, state } = usePersistentPreview();
  const { track } = state;
  const shown = store !== null && track !== null;
  // The bar slides out with what it showed last.
  const [content, setContent] = useState<BarContent | null>(null);
  // Setting state while rendering makes React render again at once with the new content. It
  // settles because the hook hands out the same state object until a status field changes. Once
  // the track is gone nothing is copied, and the old content stays for the slide.
  if (shown && content?.state !== state) setContent({ store, state, track });
  // Kept out here because the bar unmounts after sliding out, and the level to return to should
  // outlast that.
  const volumeBeforeMute = useRef(1);

  // The subscription is renewed with each new track object, so the key toggles the one that is
  // current. Without a track the space key is left alone.
  useEffect(() => {
    if (store && track) return subscribeSpaceShortcut(() => store.toggle(track));
  }, [store, track]);

  return (
    content && (
      <Bar
        {...content}
        layoutRef={layoutRef}
        volumeBeforeMute={volumeBeforeMute}
        shown={shown}
        onHidden={() => setContent(null)}
      />
    )
  );
}

function Bar({
  store,
  state,
  track,
  layoutRef,
  volumeBeforeMute,
  shown,
  onHidden,
}: BarContent &
  AudioPreviewBarProps & {
    volumeBeforeMute: RefObject<number>;
    shown: boolean;
    onHidden(): void;
  }) {
  const barRef = useRef<HTMLElement>(null);
  const { handFocusBack, ...focusHandlers } = useBarFocus(barRef, state.session);
  useBarSlide({ layoutRef, barRef, shown, onHidden });
  const { projectKind, projectId, variationId, title } = track;
  const editorPath = generatedAudioEditorPath(projectKind, projectId, variationId);
  const { playlistId, queue, queueIndex, volume, loop } = state;
  // Silence gets the crossed icon, 0.3 the small one, and 0.5 already the large one.
  const VolumeIcon = volume === 0 ? VolumeX : volume < 0.5 ? Volume1 : Volume2;

  // At 0.4 the first press notes 0.4 and sets 0, and the second finds 0 and restores 0.4. Dragging
  // the slider to zero notes nothing, so unmuting then returns to the level of the last mute
  // press, or to 1 if there was none.
  function toggleMute() {
    if (volume > 0) volumeBeforeMute.current = volume;
    store.setVolume(volume > 0 ? 0 : volumeBeforeMute.current);
  }

  function close() {
    // Comes before the close, which makes the bar inert: an inert element cannot keep the focus,
    // so it has to be moved while the bar still holds it.
    handFocusBack();
    store.close();
  }

  // While it slides out, the bar is inert and hidden from screen readers although still drawn. The
  // card is keyed by session, so a new session mounts a fresh card and with it a fresh player. In
  // a playlist of three, index 0 disables the previous button and index 2 the next one.
  return (
    <section
      ref={barRef}
      aria-label="Audio preview"
      aria-keyshortcuts="Space"
      aria-hidden={!shown || undefined}
      inert={!shown}
      {...focusHandlers}
      className={cn(
        KIND_THEME_AREA_CLASSES[projectKind],
        "fixed inset-x-0 bottom-0 z-30 flex min-h-18 translate-y-[calc((1-var(--audio-preview-progress,0))*100%)] items-center gap-3 border-t bg-card py-2 pr-5 pl-4.5 text-card-foreground md:gap-6",
      )}
    >
      <div className="flex w-[clamp(7rem,20vw,20rem)] shrink-0 items-center gap-3">
        <span className="hidden size-11 shrink-0 place-items-center rounded-xl bg-(color:--owner-surface-background) bg-(image:--owner-surface-image) text-(color:--owner-preview-foreground) outline-(length:--owner-surface-outline-width) outline-border outline-solid -outline-offset-1 md:grid">
          <Music className="size-5" />
        </span>
        <div className="flex min-w-0 flex-col items-start">
          <Link
            to={editorPath}
            title={title}
            className="max-w-full truncate rounded-xs font-semibold transition-colors hover:text-(color:--owner-accent)"
          >
            {title}
          </Link>
          <span className="text-muted-foreground text-xs">
            {getGeneratedAudioOwner(projectKind).label}
          </span>
        </div>
      </div>

      <div className="flex min-w-0 flex-1 items-center gap-2">
        {playlistId && (
          <BarButton
            label="Previous track"
            disabled={queueIndex <= 0}
            onClick={() => store.moveQueue(-1)}
          >
            <SkipBack />
          </BarButton>
        )}
        <div className="min-w-0 flex-1">
          <DockedCard key={state.session} store={store} state={state} track={track} />
        </div>
        {playlistId && (
          <BarButton
            label="Next track"
            disabled={queueIndex >= queue.length - 1}
            onClick={() => store.moveQueue(1)}
          >
            <SkipForward />
          </BarButton>
        )}
      </div>

      <div className="flex shrink-0 items-center gap-1">
        <PreviewClock store={store} state={state} track={track} />
        <BarButton label="Repeat preview" aria-pressed={loop} onClick={() => store.toggleLoop()}>
          <Repeat />
        </BarButton>
        <BarButton label={volume === 0 ? "Unmute preview" : "Mute preview"} onClick={toggleMute}>
          <VolumeIcon />
        </BarButton>
        <Slider
          aria-label="Preview volume"
          min={0}
          max={1}
          step={0.01}
          value={[volume]}
          onValueChange={([next = volume]) => store.setVolume(next)}
          className="mr-3 hidden w-24 lg:flex"
        />
        <BarButton label={`Open ${title} in editor`} asChild>
          <Link to={editorPath}>
            <ArrowUpRight />
          </Link>
        </BarButton>
        <BarButton label="Close audio preview" onClick={close}>
          <X />
        </BarButton>
      </div>
    </section>
  );
}

/**
 * The label serves as both accessible name and tooltip, as the buttons hold nothing but an icon.
 * The caller's props are spread last and win over the defaults.
 */
function BarButton({ label, ...props }: ButtonProps & { label: string }) {
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={label}
      title={label}
      className="text-muted-foreground hover:text-foreground aria-pressed:bg-wash aria-pressed:text-(color:--owner-accent)"
      {...props}
    />
  );
}

/** Trims shorter than this are timed in tenths. */
const SHORT_TRIM_SECONDS = 10;

function PreviewClock({ store, state: { session }, track }: BarContent) {
  // React renders this span empty and never gives it children, so a render does not wipe the text
  // that the effect below writes.
  const elapsedRef = useRef<HTMLSpanElement>(null);
  const { start, end } = trimSeconds(track);
  const length = end - start;
  // Decided by the whole length and used for both halves, so that elapsed time and length share
  // one format.
  const tenths = length < SHORT_TRIM_SECONDS;

  // A layout effect, because the store tells the time as soon as it is followed: the empty span is
  // filled before the browser paints.
  useLayoutEffect(
    () =>
      store.followTime(session, (time) => {
        // The store counts on the source's time line and the clock from the trim's start. With a
        // trim of 2 to 6, a time of 3.5 shows as 1.5 of 4, in tenths.
        const text = formatPlaybackTime(clamp(time - start, 0, length), tenths);
        const element = elapsedRef.current;
        // The time may change with every frame but its text far less often, so the DOM is left
        // alone when the text is the same.
        if (element && element.textContent !== text) element.textContent = text;
      }),
    [store, session, start, length, tenths],
  );

  return (
    <span
      role="timer"
      aria-label="Preview time"
      className="mr-2 whitespace-nowrap text-muted-foreground text-xs tabular-nums"
    >
      <span ref={elapsedRef} className="text-foreground" /> / {formatPlaybackTime(length, tenths)}
    </span>
  );
}
