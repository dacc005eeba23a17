import { type CSSProperties, type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL } from "../../../shared/editor-spike";
import type { TimelineClip } from "../../playback/engine/timeline-engine";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import { Button } from "../../ui/button";
import { TimelineProvider, useTimeline, useTimelineState } from "../timeline/timeline-provider";
import { TimelineView } from "../timeline/timeline-view";
import { generatedAudioWaveformTheme } from "../timeline/waveform-theme";
import { GeneratedAudioEditorPlaybackProvider } from "../trim/playback-provider";
import { GeneratedAudioEditorTransport } from "../trim/transport";
import { GeneratedAudioTrimLayer } from "../trim/trim-layer";
import { editorSpikeClip, FIXTURE_NAME, type Fixture } from "./fixture";
import type { EditorSpikeSession } from "./session";

const WAVE_HEIGHT = 128;

const CONTROLS = [
  { action: "reload", label: "Remount saved trim" },
  { action: "switch", label: "Switch variation" },
  { action: "dispose", label: "Dispose editor" },
] as const;

interface SessionProps {
  session: EditorSpikeSession;
}

interface InsideEditorProps extends SessionProps {
  /** The frame around the timeline. */
  container: RefObject<HTMLElement | null>;
}

/** The pieces of the real trim editor. It starts from the trim that is persisted when it mounts. */
export function EditorSpikeEditor({ session, fixture }: SessionProps & { fixture: Fixture }) {
  const [firstClip] = useState(() => editorSpikeClip(fixture, session.state.current.persistedTrim));
  const [clip, setClip] = useState(firstClip);
  const gestureFlagRef = useRef(false);
  const container = useRef<HTMLDivElement>(null);
  const [themeId, dark] = [useAppThemeId(), useIsDarkTheme()];
  const theme = useMemo(
    () => generatedAudioWaveformTheme(dark, "sample", themeId),
    [dark, themeId],
  );
  useEffect(() => session.editorMounted(firstClip), [session, firstClip]);

  function show(changed: TimelineClip, dragging: boolean) {
    setClip(changed);
    session.clipChanged(changed, { dragging });
  }

  return (
    <TimelineProvider
      clip={clip}
      samplesPerPixel={EDITOR_SPIKE_TIMELINE_SAMPLES_PER_PIXEL}
      onClipChange={(changed) => show(changed, gestureFlagRef.current)}
      onReady={() => session.state.set({ ready: true })}
      onError={session.fail}
    >
      <GeneratedAudioEditorPlaybackProvider>
        <EditorSpikeControls session={session} container={container} />
        <GeneratedAudioTrimLayer
          gestureFlagRef={gestureFlagRef}
          onClipCommit={(changed) => show(changed, false)}
          trimLabel={FIXTURE_NAME}
        >
          <EditorSpikeHandleReadiness session={session} container={container} />
          <div
            ref={container}
            data-tolmira-trim-editor
            style={{ "--tolmira-waveform-accent": theme.playheadColor } as CSSProperties}
            className="overflow-clip rounded-md border"
          >
            <TimelineView waveHeight={WAVE_HEIGHT} theme={theme} />
          </div>
        </GeneratedAudioTrimLayer>
      </GeneratedAudioEditorPlaybackProvider>
    </TimelineProvider>
  );
}

function EditorSpikeControls({ session, container }: InsideEditorProps) {
  const timeline = useTimeline();
  const { isReady, isPlaying } = useTimelineState();
  const timeScaleHeight = useTimeScaleHeight(container);
  useEffect(() => session.state.set({ playbackStarted: isPlaying }), [session, isPlaying]);

  return (
    <div data-editor-spike-controls data-time-scale-height={timeScaleHeight} className="grid gap-3">
      <GeneratedAudioEditorTransport projectKind="sample" />
      <div className="flex gap-2">
        {CONTROLS.map(({ action, label }) => (
          <Button
            key={action}
            data-editor-spike-action={action}
            variant="outline"
            disabled={!isReady}
            onClick={() => {
              timeline.pause();
              void session[action]();
            }}
          >
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}

/** Whatever height of the frame the clip doesn't fill, for that is where a scale would stand. */
function useTimeScaleHeight(container: InsideEditorProps["container"]) {
  const [height, setHeight] = useState<number>();
  useEffect(() => {
    const frame = container.current;
    if (!frame) return;
    const observer = new ResizeObserver(() => {
      const clip = frame.querySelector("[data-clip-container]");
      setHeight(frame.clientHeight - (clip?.clientHeight ?? 0));
    });
    observer.observe(frame);
    return () => observer.disconnect();
  }, [container]);
  return height;
}

/** Reports once that both handles could take the pointer, on two frames in a row. */
function EditorSpikeHandleReadiness({ session, container }: InsideEditorProps) {
  const { isReady } = useTimelineState();
  useEffect(() => {
    if (!isReady) return;
    let usableFrames = 0;
    let frame = requestAnimationFrame(function look() {
      const usable = ["left", "right"].every((edge) =>
        takesPointer(container.current?.querySelector(`[data-boundary-edge="${edge}"]`)),
      );
      usableFrames = usable ? usableFrames + 1 : 0;
      if (usableFrames < 2) frame = requestAnimationFrame(look);
      else session.state.set({ interactionReady: true });
    });
    return () => cancelAnimationFrame(frame);
  }, [isReady, session, container]);
  return null;
}

function takesPointer(handle: Element | null | undefined) {
  if (!handle?.isConnected) return false;
  const { width, height } = handle.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(handle).pointerEvents !== "none";
}
