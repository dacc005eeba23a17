/*
 * Builds a take's editor in stages: the outer component measures the width and loads the audio,
 * the next waits for zoom levels that fit, and the last joins clip, save queue, playback and
 * dialog. Edits reach `preview` through the timeline and `commit` through the trim layer, and the
 * reset buttons go through `applyTrim`, so they are saved too. Export and audiogram share one
 * operation that stores the trim first, and export stays disabled while that operation or its
 * message is set.
 */
import { CircleAlert, RotateCw } from "lucide-react";
import { type CSSProperties, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { toneTypeDefinition } from "../../../shared/kinds/tone-types";
import type { VariationView } from "../../api/generated-audio-views";
import { timelineSamplesPerPixel } from "../../playback/engine/editor-audio-context";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import { Button } from "../../ui/button";
import { GeneratedAudioEditorLoading } from "../editor-placeholder";
import {
  EDITOR_WAVE_HEIGHT,
  EDITOR_WAVEFORM_PADDING,
  type EditorZoomLayout,
  editorZoomLayout,
  fitSamplesPerPixel,
  generatedAudioEditorFrameHeight,
  generatedAudioEditorHeight,
} from "../editor-sizes";
import { TimelineProvider, useTimelineState } from "../timeline/timeline-provider";
import { TimelineView } from "../timeline/timeline-view";
import { generatedAudioWaveformTheme } from "../timeline/waveform-theme";
import { GeneratedAudioOperationDialog } from "./operation-dialog";
import {
  GeneratedAudioEditorPlaybackProvider,
  useGeneratedAudioPlayback,
} from "./playback-provider";
import { GeneratedAudioEditorTransport } from "./transport";
import { GeneratedAudioTrimLayer } from "./trim-layer";
import { fullVariationTrim, resetTrimEdge, sameTrim } from "./trim-model";
import type { TrimSaveQueue } from "./trim-save-queue";
import { useEditorOperation } from "./use-editor-operation";
import { useTrimmedClip } from "./use-trimmed-clip";
import { type LoadedAudio, useVariationAudio } from "./use-variation-audio";

interface VariationEditorProps {
  projectTitle: string;
  projectKind: GeneratedAudioProjectKind;
  variation: VariationView;
  saveQueue: TrimSaveQueue;
  /** Asks for the kept part to be played once. */
  autoPlay?: boolean;
  /**
   * Called at most once per mount, just before playback is resumed, whether or not sound follows.
   */
  onAutoPlayAttempt?(): void;
  /**
   * Called only once the trim is stored. Without it the transport gets no audiogram handler.
   */
  onCreateAudiogram?(): void;
}

/** The waveform of one finished take, to play, trim and export. Key it by the take. */
export function GeneratedAudioVariationEditor(props: VariationEditorProps) {
  const { projectKind, variation } = props;
  const state = useVariationAudio(projectKind, variation);
  // The measured element stays mounted through loading, failure and success, so the width is
  // already known when the audio arrives.
  const [root, width] = useWidth();
  // Depends on the channel count alone, so the frame doesn't shrink below it when one state
  // replaces another.
  const minHeight = generatedAudioEditorFrameHeight(variation.sourceChannelCount);
  return (
    <div ref={root} style={{ minHeight }} className="grid grid-cols-[minmax(0,1fr)]">
      {state.status === "ready" && <FittedEditor {...props} audio={state.audio} width={width} />}
      {state.status === "loading" && (
        <Waiting {...props} message="Decoding audio and preparing waveform…" />
      )}
      {state.status === "failed" && (
        <div className="flex flex-col items-center justify-center gap-3 rounded-md border bg-card px-6 py-3">
          <p role="alert" className="wrap-anywhere text-balance text-center">
            <CircleAlert className="-mt-0.5 mr-2 inline size-4 text-error" />
            {state.message}
          </p>
          <Button variant="outline" size="sm" onClick={() => state.retry()}>
            <RotateCw />
            Retry
          </Button>
        </div>
      )}
    </div>
  );
}

function Waiting({ projectKind, variation, message }: VariationEditorProps & { message: string }) {
  // Decoding and fitting show the same placeholder, so going from one to the other changes only
  // the message.
  return <GeneratedAudioEditorLoading brief {...{ projectKind, message }} audio={variation} />;
}

interface LoadedProps extends VariationEditorProps {
  audio: LoadedAudio;
  /**
   * In whole CSS pixels, and 0 until the first measurement.
   */
  width: number;
}

/** The zoom levels are laid out once, for the first width that has room. */
function FittedEditor(props: LoadedProps) {
  const { audioBuffer, waveformData } = props.audio;
  // Kept for good once set. A later resize changes `width`, which then moves only the fitting
  // level among these zoom levels, not the levels themselves.
  const [zoom, setZoom] = useState<EditorZoomLayout | null>(null);
  if (zoom) return <TrimEditor {...props} zoom={zoom} />;

  const finest = timelineSamplesPerPixel(waveformData, audioBuffer.sampleRate);
  const layout = editorZoomLayout(audioBuffer.length, props.width, finest);
  // Setting state while rendering makes React render this component again at once, and that pass
  // returns above, so it can't loop. If there is no layout yet, nothing is set and the next change
  // of width tries again.
  if (layout) setZoom(layout);
  return <Waiting {...props} message="Fitting waveform to the editor…" />;
}

function TrimEditor(props: LoadedProps & { zoom: EditorZoomLayout }) {
  const { projectKind, variation, saveQueue, audio, zoom, onCreateAudiogram } = props;
  const { clip, trim, gestureFlagRef, preview, commit, applyTrim } = useTrimmedClip(
    variation,
    audio,
    saveQueue,
  );
  const { operation, exportAudio, handOff, dismiss } = useEditorOperation(saveQueue);
  // Searched for the first menu button when the dialog hands back the focus.
  const root = useRef<HTMLDivElement>(null);
  const [themeId, dark] = [useAppThemeId(), useIsDarkTheme()];
  // Every previewed edit renders this component, and without the memo the timeline would get a new
  // theme object each time.
  const theme = useMemo(
    () => generatedAudioWaveformTheme(dark, projectKind, themeId),
    [dark, projectKind, themeId],
  );

  // The untrimmed range, against which the resets are judged. With a full range of 0–100 and a
  // trim of 5–100, the left reset is enabled because 5 is not 0, the right one is disabled because
  // both ends are 100, and the reset of both is enabled because the trims differ.
  const full = fullVariationTrim(variation);
  // Names the take but carries no frames, so a trimmed export depends on the trim that is already
  // stored.
  const take = { projectKind, projectId: variation.projectId, variationId: variation.id };
  // The cast is needed because React's style type doesn't know custom properties. The frame height
  // set here is read by a class name further down.
  const frameStyle = {
    "--tolmira-waveform-accent": theme.playheadColor,
    "--tolmira-waveform-padding": `${EDITOR_WAVEFORM_PADDING}px`,
    "--tolmira-waveform-frame-height": `${generatedAudioEditorHeight(variation.sourceChannelCount)}px`,
  } as CSSProperties;

  return (
    <div ref={root} style={frameStyle}>
      <TimelineProvider clip={clip} onClipChange={preview} {...zoom}>
        <GeneratedAudioEditorPlaybackProvider title={props.projectTitle} kind={projectKind}>
          {props.autoPlay && <GeneratedAudioAutoplay onAttempt={props.onAutoPlayAttempt} />}
          <GeneratedAudioTrimLayer
            gestureFlagRef={gestureFlagRef}
            onClipCommit={commit}
            trimLabel={clip.name}
            tempoBpm={variation.tempoBpm}
          >
            <div
              data-tolmira-trim-editor
              data-tolmira-padded-waveform
              className="h-(--tolmira-waveform-frame-height) overflow-clip rounded-md border"
            >
              <TimelineView waveHeight={EDITOR_WAVE_HEIGHT} theme={theme} />
            </div>
          </GeneratedAudioTrimLayer>
          <GeneratedAudioEditorTransport
            projectKind={projectKind}
            fitSamplesPerPixel={fitSamplesPerPixel(
              audio.audioBuffer.length,
              props.width,
              zoom.zoomLevels,
            )}
            defaultExportFormat={defaultExportFormat(variation)}
            exportDisabled={operation !== null}
            onExport={(format, range) => exportAudio({ ...take, format, range })}
            onCreateAudiogram={onCreateAudiogram && (() => handOff(onCreateAudiogram))}
            onResetLeftTrim={() => applyTrim(resetTrimEdge(trim, "left", full.endFrame))}
            onResetRightTrim={() => applyTrim(resetTrimEdge(trim, "right", full.endFrame))}
            onResetTrim={() => applyTrim(full)}
            resetLeftTrimDisabled={trim.startFrame === 0}
            resetRightTrimDisabled={trim.endFrame === full.endFrame}
            resetTrimDisabled={sameTrim(trim, full)}
          />
        </GeneratedAudioEditorPlaybackProvider>
      </TimelineProvider>
      <GeneratedAudioOperationDialog
        operation={operation}
        onClose={dismiss}
        returnFocus={() =>
          root.current?.querySelector<HTMLElement>("[aria-haspopup=menu]")?.focus()
        }
      />
    </div>
  );
}

/** Plays once per mount, as soon as the timeline can. */
function GeneratedAudioAutoplay({ onAttempt }: { onAttempt?(): void }) {
  const { isReady } = useTimelineState();
  const { resume } = useGeneratedAudioPlayback();
  const attempted = useRef(false);
  // Without a dependency list this runs after each render, so it notices when the timeline becomes
  // ready and calls the current `resume`. The ref ends all later runs at once.
  useEffect(() => {
    if (!isReady || attempted.current) return;
    // Set before the callback, which may make the parent render again. That run must already find
    // the attempt made.
    attempted.current = true;
    onAttempt?.();
    resume();
  });
  return null;
}

function defaultExportFormat(variation: VariationView) {
  // Only a take with a `toneRecipe` field has its format looked up by tone type. Any other take
  // gets wav.
  return "toneRecipe" in variation
    ? toneTypeDefinition(variation.generationType).defaultExportFormat
    : "wav";
}

/** The first width is read at once: a hidden window is told of no resize. */
function useWidth() {
  const root = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  // A layout effect runs before the browser paints, so the width is known by the first paint.
  useLayoutEffect(() => {
    const element = root.current;
    if (!element) return;
    // Rounding down turns 640.7 into 640, so the editor is never laid out wider than its room. A
    // change that stays within one pixel sets the same number and renders nothing.
    const measure = () => setWidth(Math.floor(element.getBoundingClientRect().width));
    measure();
    const resizes = new ResizeObserver(measure);
    resizes.observe(element);
    return () => resizes.disconnect();
  }, []);
  return [root, width] as const;
}
