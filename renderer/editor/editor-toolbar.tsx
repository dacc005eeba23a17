import {
  Download,
  type LucideIcon,
  Pause,
  Play,
  Repeat,
  RotateCcw,
  ScanLine,
  Square,
} from "lucide-react";
import type { ReactNode } from "react";
import { clamp } from "../../shared/clamp";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { formatPlaybackClock } from "../../shared/playback-clock";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { KIND_THEME_AREA_CLASSES, OWNER_ACTION_CLASSES } from "../theme/area-classes";
import { blurAfterPointerClick } from "../ui/blur-after-pointer-click";
import { Button, type ButtonProps } from "../ui/button";
import { cn } from "../ui/class-names";
import { Tooltip, TooltipContent, TooltipTrigger } from "../ui/tooltip";
import { EDITOR_TOOLBAR_GAP, EDITOR_TOOLBAR_HEIGHT } from "./editor-sizes";
import { TrimEndIcon, TrimStartIcon } from "./trim-icons";
import { ZoomInIcon, ZoomOutIcon } from "./zoom-icons";

const TOOLS = {
  resetLeft: { label: "Reset left trim", icon: TrimStartIcon },
  reset: { label: "Reset trim", icon: RotateCcw },
  resetRight: { label: "Reset right trim", icon: TrimEndIcon },
  fit: { label: "Fit audio", tooltip: "Fit audio to editor", icon: ScanLine },
  zoomOut: { label: "Zoom out", icon: ZoomOutIcon },
  zoomIn: { label: "Zoom in", icon: ZoomInIcon },
  play: { label: "Play selection", icon: Play },
  pause: { label: "Pause playback", icon: Pause },
  stop: { label: "Stop playback", icon: Square },
  loop: { label: "Loop playback", icon: Repeat },
};

type ToolId = keyof typeof TOOLS;

export interface Tool {
  enabled: boolean;
  run(): void;
  pressed?: boolean;
  /** It can be pressed, but has little to do. */
  dimmed?: boolean;
}

interface EditorToolbarProps {
  kind: GeneratedAudioProjectKind;
  /** Without them, the row is a still picture of itself. */
  tools?: Record<ToolId, Tool>;
  exportButton?: ReactNode;
  clock: ReactNode;
}

/** The row under the waveform. The editor and its placeholder share it, so that nothing jumps. */
export function EditorToolbar(props: EditorToolbarProps) {
  const { kind, tools, exportButton, clock } = props;
  const { label, supportsLoopPlayback } = getGeneratedAudioOwner(kind);
  const still = !tools || undefined;

  const button = (id: ToolId, className?: string) => {
    const { enabled, run, pressed, dimmed } = tools?.[id] ?? {};
    return (
      <ToolButton
        key={id}
        {...TOOLS[id]}
        disabled={!enabled}
        aria-pressed={pressed}
        onClick={(event) => {
          blurAfterPointerClick(event);
          run?.();
        }}
        className={cn(className, pressed && OWNER_ACTION_CLASSES, dimmed && "*:opacity-45")}
      />
    );
  };

  const playback = (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div
      role="group"
      aria-label={`${label} playback`}
      aria-keyshortcuts="Space"
      aria-hidden={still}
      data-generated-audio-editor-playback-surface
      className={cn(
        "ml-auto flex items-center justify-end gap-2 @xl:gap-3.5",
        KIND_THEME_AREA_CLASSES[kind],
      )}
    >
      <span className="whitespace-nowrap font-medium @xl:text-sm text-xs tabular-nums">
        {clock}
      </span>
      <div data-generated-audio-editor-playback-controls className="flex gap-0.5 @xl:gap-1">
        {(["play", "pause", "stop"] as const).map((id) =>
          button(id, cn(PLAYBACK_BUTTON_CLASSES, "*:size-3.5 *:fill-current")),
        )}
        {supportsLoopPlayback && button("loop", PLAYBACK_BUTTON_CLASSES)}
      </div>
    </div>
  );

  return (
    <div className="@container" style={{ marginTop: EDITOR_TOOLBAR_GAP }}>
      <div
        style={{ minHeight: EDITOR_TOOLBAR_HEIGHT }}
        className="flex flex-wrap items-center gap-x-1 gap-y-2"
      >
        <div
          role="toolbar"
          aria-label={`${label} waveform tools`}
          aria-hidden={still}
          data-generated-audio-editor-waveform-tools
          className="flex items-center gap-0.5 @xl:gap-1"
        >
          {(["resetLeft", "reset", "resetRight"] as const).map((id) => button(id))}
          <Separator />
          {(["fit", "zoomOut", "zoomIn"] as const).map((id) => button(id))}
          <Separator />
          {exportButton ?? <ExportButton label="Export WAV" disabled />}
        </div>
        {playback}
      </div>
    </div>
  );
}

const PLAYBACK_BUTTON_CLASSES = "size-8 @xl:size-9";

interface ToolButtonProps extends ButtonProps {
  label: string;
  tooltip?: string;
  icon: LucideIcon;
}

export function ExportButton(props: Omit<ToolButtonProps, "icon">) {
  return <ToolButton icon={Download} {...props} />;
}

/** The wrapper is what the tooltip watches: a disabled button hears no pointer. */
function ToolButton({ label, tooltip = label, icon: Icon, className, ...props }: ToolButtonProps) {
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger asChild>
        <span className="inline-flex">
          <Button
            variant="outline"
            size="icon"
            aria-label={label}
            // A start is over in a moment: the delay keeps its buttons from blinking.
            className={cn("@xl:size-8 size-6.5 disabled:opacity-40 disabled:delay-100", className)}
            {...props}
          >
            <Icon className="@xl:size-4 size-3.5" />
          </Button>
        </span>
      </TooltipTrigger>
      <TooltipContent side="bottom" sideOffset={2}>
        {tooltip}
      </TooltipContent>
    </Tooltip>
  );
}

function Separator() {
  return <hr aria-orientation="vertical" className="@xl:mx-1.5 mx-0.5 h-4 border-t-0 border-l" />;
}

/** Times are those of the source: a trim from 1 s to 3 s begins at "0:01:00 / 0:03:00". */
export function playbackClockText(time: number, start: number, end: number) {
  return `${formatPlaybackClock(clamp(time, start, end))} / ${formatPlaybackClock(end)}`;
}
