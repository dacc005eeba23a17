import { ArrowLeft } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useReducer, useState } from "react";
import { useNavigate } from "react-router";
import { audiogramBars } from "../../../shared/audiogram/bars";
import { audiogramLayout } from "../../../shared/audiogram/layout";
import { AUDIOGRAM_TITLE_MAX_CHARACTERS } from "../../../shared/audiogram-design";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { Button } from "../../ui/button";
import { ButtonGroup } from "../../ui/button-group";
import { Spinner } from "../../ui/spinner";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import { EditorFrame } from "../editor-frame";
import { ZoomInIcon, ZoomOutIcon } from "../zoom-icons";
import { AudiogramPreview } from "./audiogram-preview";
import { type AudiogramTake, useTakeAssets } from "./audiogram-take";
import { AudiogramBackgroundPicker } from "./background-picker";
import { changedBackground, initialBackground, paletteOf } from "./backgrounds";
import { AudiogramLeaveQuestion } from "./leave-question";
import { PreviewPlayback } from "./preview-playback";
import { type AudiogramSettings, AudiogramSettingsPanel, exportableText } from "./settings-panel";
import { useAudiogramExport } from "./use-audiogram-export";

const ZOOM_STEP = 10;
const FULL_ZOOM = 100;

interface AudiogramDesignerProps {
  kind: GeneratedAudioProjectKind;
  /** Null while the project loads. */
  take: AudiogramTake | null;
  projectTitle: string | undefined;
}

export function AudiogramDesigner({ kind, take, projectTitle }: AudiogramDesignerProps) {
  const [settings, changeSettings] = useSettings(projectTitle);
  const [background, changeBackground] = useReducer(changedBackground, kind, initialBackground);
  const [zoom, setZoom] = useState(FULL_ZOOM);
  const assets = useTakeAssets(take);
  const playback = usePlayback(kind, take, projectTitle);
  const { state, start, cancel } = useAudiogramExport();

  const palette = paletteOf(background);
  const showsPreview = take !== null && assets.status !== "failed";
  const peaks = assets.status === "ready" ? assets.peaks : null;
  const { barCount } = audiogramLayout(settings.aspect);
  const trim = take?.trim;
  const bars = useMemo(
    () => (peaks && trim ? audiogramBars(peaks, peaks.sourceFrameCount, trim, barCount) : null),
    [peaks, trim, barCount],
  );

  function exportVideo() {
    if (!take) return;
    // Its button is out of reach until the export ends.
    playback.pause();
    const { projectKind, projectId, variationId } = take;
    void start({ projectKind, projectId, variationId, palette, ...settings });
  }

  return (
    <EditorFrame
      kind={kind}
      header={<Header kind={kind} />}
      asideLabel="Audiogram settings"
      aside={
        <AudiogramSettingsPanel
          settings={settings}
          onChange={changeSettings}
          playback={playback}
          audioUrl={assets.status === "ready" ? assets.audioUrl : null}
          exportState={state}
          onExport={exportVideo}
          onCancel={cancel}
        />
      }
    >
      <section aria-label="Preview" className="surface flex flex-1 flex-col">
        <ZoomButtons zoom={zoom} disabled={!showsPreview} onChange={setZoom} />
        <div className="flex min-h-[54vh] flex-1 items-center justify-center px-4">
          {showsPreview ? (
            <AudiogramPreview
              {...settings}
              palette={palette}
              badgeLabel={take.badgeLabel}
              bars={bars}
              playback={playback}
              zoom={zoom}
            />
          ) : take ? (
            <p role="alert" className="text-balance text-center text-muted-foreground">
              Couldn’t load the audio and waveform for this audiogram.
            </p>
          ) : (
            <p role="status" className="flex items-center gap-2 text-muted-foreground">
              <Spinner />
              Loading audiogram…
            </p>
          )}
        </div>
        <AudiogramBackgroundPicker
          selected={background.selected}
          palette={palette}
          disabled={!showsPreview || state.status !== "idle"}
          onChange={changeBackground}
        />
      </section>
      <AudiogramLeaveQuestion state={state} cancel={cancel} />
    </EditorFrame>
  );
}

/** The texts are filled in once, when the project arrives. */
function useSettings(projectTitle: string | undefined) {
  const [isFilled, setFilled] = useState(false);
  const [settings, change] = useReducer(
    (now: AudiogramSettings, changed: Partial<AudiogramSettings>) => ({ ...now, ...changed }),
    { aspect: "square", title: "", subtitle: "" },
  );
  if (!isFilled && projectTitle !== undefined) {
    setFilled(true);
    const title = exportableText(projectTitle, AUDIOGRAM_TITLE_MAX_CHARACTERS);
    change({ title, subtitle: "Made with Tolmira" });
  }
  return [settings, change] as const;
}

function usePlayback(kind: GeneratedAudioProjectKind, take: AudiogramTake | null, title = "") {
  const startSeconds = take ? take.trim.startFrame / take.sourceSampleRateHz : 0;
  const frameCount = take ? take.trim.endFrame - take.trim.startFrame : 0;
  const durationSeconds = take ? frameCount / take.sourceSampleRateHz : 0;
  const playback = useMemo(
    () => new PreviewPlayback(startSeconds, durationSeconds, kind),
    [startSeconds, durationSeconds, kind],
  );
  useEffect(() => playback.setTitle(title), [playback, title]);
  return playback;
}

function Header({ kind }: { kind: GeneratedAudioProjectKind }) {
  const navigate = useNavigate();
  const { label, libraryPath } = getGeneratedAudioOwner(kind);
  // The router numbers its entries. The browser's own history begins before them.
  const goBack = () =>
    history.state?.idx > 0 ? navigate(-1) : navigate(libraryPath, { replace: true });
  return (
    <>
      <Button variant="ghost" onClick={goBack} className="h-9">
        <ArrowLeft />
        Back
      </Button>
      <h1 className="page-title truncate text-2xl/8">Audiogram · {label}</h1>
    </>
  );
}

function ZoomButtons({
  zoom,
  disabled,
  onChange,
}: {
  zoom: number;
  disabled: boolean;
  onChange(zoom: number): void;
}) {
  const button = (label: string, icon: ReactNode, next: number) => (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="outline"
          size="icon-sm"
          aria-label={label}
          disabled={disabled || next < ZOOM_STEP || next > FULL_ZOOM}
          onClick={() => onChange(next)}
        >
          {icon}
        </Button>
      </TooltipTrigger>
      <TooltipContent sideOffset={4}>{label}</TooltipContent>
    </Tooltip>
  );
  return (
    <ButtonGroup aria-label="Preview zoom" className="m-3 self-end">
      {button("Zoom out", <ZoomOutIcon />, zoom - ZOOM_STEP)}
      {button("Zoom in", <ZoomInIcon />, zoom + ZOOM_STEP)}
    </ButtonGroup>
  );
}
