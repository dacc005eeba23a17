import { FolderOpen, type LucideIcon, X } from "lucide-react";
import { memo, useContext, useRef, useState } from "react";
import {
  SONG_AUDIO_INPUT_STRENGTH_MAX,
  SONG_AUDIO_INPUT_STRENGTH_MIN,
} from "../../../../shared/kinds/song-audio-inputs";
import { formatPlaybackTime } from "../../../playback/cards/playback-time";
import { PRODUCT_AREA_ICONS } from "../../../theme/area-icons";
import { Button } from "../../../ui/button";
import { ButtonGroup } from "../../../ui/button-group";
import { cn } from "../../../ui/class-names";
import { Slider } from "../../../ui/slider";
import { Spinner } from "../../../ui/spinner";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../../ui/tooltip";
import { ComposerNotice } from "../../composer-notices";
import { fieldHelpText } from "../../fields/field-help";
import { COMPOSER_CONTROL_CLASSES, EDITOR_FIELD_SURFACE_CLASSES } from "../../fields/field-looks";
import { FieldContext, FieldRow } from "../../fields/field-rows";
import { SamplePickerSlot } from "./sample-picker-slot";
import type { AudioInput, SongAudioInputState } from "./use-audio-input";

// While a sound is imported, the buttons only say that they are disabled, and so keep the focus.

export const AudioInputRows = memo(function AudioInputRows({
  audio,
  optionsLoading,
}: {
  audio: AudioInput;
  optionsLoading: boolean;
}) {
  const { state } = audio;
  const { disabled: busy } = useContext(FieldContext);
  const SamplePicker = useContext(SamplePickerSlot);
  /** Null until it is first opened: its module is loaded then. */
  const [picking, setPicking] = useState<boolean | null>(null);
  const field = useRef<HTMLButtonElement>(null);
  const importing = state.status === "importing";
  const choosing = (choose: () => unknown) => ({
    disabled: busy || optionsLoading,
    "aria-disabled": importing || undefined,
    onClick: () => importing || choose(),
  });
  const problem = problemOf(state);
  const isFilled = state.status === "ready" || importing;

  return (
    <>
      <FieldRow label="Audio input">
        <div className="flex gap-2">
          <div className="relative min-w-0 flex-1">
            <button
              ref={field}
              type="button"
              aria-label={state.status === "ready" ? "Replace audio input" : undefined}
              title={state.status === "ready" ? state.input.displayName : undefined}
              {...choosing(audio.chooseFile)}
              className={cn(
                COMPOSER_CONTROL_CLASSES.editor,
                "flex items-center gap-1.5 text-left",
                isFilled && "pr-8",
              )}
            >
              <Caption state={state} />
            </button>
            {isFilled && (
              <Button
                variant="ghost"
                size="icon-sm"
                aria-label={importing ? "Cancel audio import" : "Clear audio input"}
                disabled={busy && !importing}
                onClick={() => {
                  audio.clear();
                  field.current?.focus();
                }}
                className="absolute top-1 right-1 size-7 text-muted-foreground focus-visible:outline-offset-0"
              >
                <X className="size-3.5" />
              </Button>
            )}
          </div>
          <ButtonGroup>
            <SourceButton
              name="Choose an audio file"
              icon={FolderOpen}
              {...choosing(audio.chooseFile)}
            />
            <SourceButton
              name="Choose from samples"
              tooltip="Choose from your samples"
              icon={PRODUCT_AREA_ICONS.samples}
              {...choosing(() => setPicking(true))}
            />
          </ButtonGroup>
        </div>
      </FieldRow>
      {problem && (
        <ComposerNotice role="alert" className="mb-1.5 ml-11 wrap-anywhere">
          {problem}
        </ComposerNotice>
      )}
      {state.status === "ready" && <StrengthRow audio={audio} disabled={busy} />}
      {SamplePicker && picking !== null && (
        <SamplePicker
          open={picking}
          onOpenChange={setPicking}
          disabled={busy}
          onPick={(pick) => {
            setPicking(false);
            void audio.chooseSample(pick);
          }}
        />
      )}
    </>
  );
});

const PHASE_LABELS = {
  reading: "Reading…",
  decoding: "Decoding…",
  uploading: "Saving…",
  copying: "Copying sample…",
};
const DETAIL_CLASSES = "ml-auto shrink-0 font-normal text-muted-foreground text-xs tabular-nums";

function Caption({ state }: { state: SongAudioInputState }) {
  switch (state.status) {
    case "ready":
      return (
        <>
          <span className="truncate">{state.input.displayName}</span>
          <span className={DETAIL_CLASSES}>
            {formatPlaybackTime(Math.round(state.input.durationSeconds))}
          </span>
        </>
      );
    case "importing":
      return (
        <>
          <Spinner className="size-3.5 text-(color:--owner-accent)" />
          <span className="truncate">{state.displayName}</span>
          <span role="status" className={DETAIL_CLASSES}>
            {PHASE_LABELS[state.phase]}
          </span>
        </>
      );
    default:
      return (
        <span className="truncate font-normal text-muted-foreground">Optional audio input</span>
      );
  }
}

interface SourceButtonProps {
  name: string;
  tooltip?: string;
  icon: LucideIcon;
  disabled: boolean;
  onClick(): unknown;
}

function SourceButton({ name, tooltip = name, icon: Icon, ...props }: SourceButtonProps) {
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger asChild>
        <Button
          variant="outline"
          aria-label={name}
          className={cn(
            EDITOR_FIELD_SURFACE_CLASSES,
            "h-9 w-8 px-0 focus-visible:outline-offset-0",
          )}
          {...props}
        >
          <Icon />
        </Button>
      </TooltipTrigger>
      <TooltipContent>{tooltip}</TooltipContent>
    </Tooltip>
  );
}

function StrengthRow({ audio, disabled }: { audio: AudioInput; disabled: boolean }) {
  const percentage = `${Math.round(audio.strength * 100)}%`;
  return (
    <FieldRow label="Strength">
      <div className={cn("flex h-9 items-center gap-3", disabled && "opacity-50")}>
        <Slider
          aria-label="Audio input strength"
          aria-description={fieldHelpText("song", "Strength")}
          aria-valuetext={percentage}
          min={SONG_AUDIO_INPUT_STRENGTH_MIN}
          max={SONG_AUDIO_INPUT_STRENGTH_MAX}
          step={0.01}
          value={[audio.strength]}
          disabled={disabled}
          onValueChange={([strength = audio.strength]) => audio.setStrength(strength)}
          className="flex-1"
        />
        <span className="w-9 text-right font-medium text-sm tabular-nums">{percentage}</span>
      </div>
    </FieldRow>
  );
}

function problemOf(state: SongAudioInputState) {
  if (state.status === "error") return state.message;
  if (state.status !== "ready" || !state.replacementError) return null;
  // Some of the host's sentences have no full stop, since they may also stand alone.
  const problem = state.replacementError.replace(/[^.]$/, "$&.");
  return `${problem} Keeping ${state.input.displayName}.`;
}
