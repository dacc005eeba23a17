import { CircleAlert, Keyboard, Music2, RefreshCw } from "lucide-react";
import type { CSSProperties } from "react";
import { LIVE_CONTROL_RANGES } from "../../../shared/instruments/live-controls";
import { getThemeDefinition, getThemeMode } from "../../../shared/themes/registry";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import { IconButton, ModeSwitch, TransportButton } from "../controls/buttons";
import { useComputerKeyboardNotes } from "../controls/computer-keys";
import { MagentaFrame } from "../controls/instrument-frame";
import { computerBaseNote } from "../controls/notes";
import { Piano } from "../controls/piano";
import { useController } from "../session/use-controller";
import { JamChaosControl } from "./jam-chaos";
import { JamController, type JamControls, type JamViewProps } from "./jam-controller";
import { JamFader } from "./jam-fader";
import { JamFooter } from "./jam-footer";
import { JamPromptPanel } from "./jam-prompt-panel";
import { JamSettingsSheet } from "./jam-settings-sheet";
import "./jam.css";

const MODES = [
  { id: "jam", label: "Jam" },
  { id: "solo", label: "Solo" },
] as const;

const PROMPT_TEXT_COLORS = [
  "oklch(0.76 0.14 190)",
  "oklch(0.76 0.15 225)",
  "oklch(0.74 0.17 265)",
  "oklch(0.77 0.18 325)",
  "oklch(0.8 0.16 75)",
  "oklch(0.78 0.16 145)",
];

export function JamPage() {
  const { state, actions } = useController(JamController);
  return (
    <MagentaFrame
      icon={Music2}
      title="Jam"
      state={state}
      onRetry={() => actions.session.initialize()}
      onManageModels={() => actions.manageModels()}
    >
      <JamPageView state={state} actions={actions} />
    </MagentaFrame>
  );
}

function JamPageView(jam: JamViewProps) {
  const { promptTelemetry, promptDraft } = jam.state;
  const audioLabel = promptTelemetry.kind === "audio" ? promptTelemetry.label : undefined;
  const [theme, dark] = [useAppThemeId(), useIsDarkTheme()];
  const accent =
    getThemeDefinition(theme).accents === "uniform"
      ? getThemeMode(theme, dark).accent
      : colorForPromptText(audioLabel ?? promptDraft);
  return (
    <div
      className="flex min-h-0 flex-1 flex-col transition-[--jam-accent] duration-700"
      style={{ "--jam-accent": accent } as CSSProperties}
    >
      <JamHero {...jam} />
      <JamKeyboard {...jam} />
      <JamFooter {...jam} />
    </div>
  );
}

function JamHero({ state, actions }: JamViewProps) {
  const { settings, session, busyAction, error } = state;
  const isPlaying = session?.transport === "playing";
  const canCommand = session !== null && busyAction === null;
  // The sound can be shaped during every action but the one that replaces the session.
  const sound = {
    disabled: busyAction === "model",
    onChange: (change: Partial<JamControls>) => actions.updateControls(change),
  };

  function strengthFader(label: string, name: "noteStrength" | "promptStrength") {
    return (
      <JamFader
        label={label}
        value={settings[name]}
        formattedValue={settings[name].toFixed(2)}
        {...LIVE_CONTROL_RANGES[name]}
        step={0.05}
        disabled={sound.disabled}
        onChange={(value) => sound.onChange({ [name]: value })}
      />
    );
  }

  return (
    <section className="jam-hero flex min-h-0 flex-[1.3] flex-col gap-2 overflow-y-auto px-5 pt-3.5 pb-6">
      <div className="flex items-center gap-1.5">
        <ModeSwitch
          label="Performance mode"
          className="mr-auto bg-white/30"
          modes={MODES}
          mode={settings.mode}
          disabled={busyAction !== null}
          onChange={(mode) => actions.changeMode(mode)}
        />
        {error && (
          <IconButton
            icon={CircleAlert}
            label="Jam error"
            tooltip={error}
            className="animate-pop-in bg-red-700 text-white hover:bg-red-800"
          />
        )}
        <IconButton
          icon={RefreshCw}
          label="Reset generated context"
          spinning={busyAction === "reset"}
          disabled={!canCommand}
          onClick={() => actions.reset()}
        />
        <TransportButton
          instrument="Jam"
          isPlaying={isPlaying}
          spinning={busyAction === "transport"}
          disabled={!canCommand}
          onClick={() => actions.setTransport(isPlaying ? "paused" : "playing")}
        />
        <JamSettingsSheet settings={settings} error={error} {...sound} />
      </div>
      <div className="grid min-h-55 flex-1 grid-cols-[minmax(9.5rem,0.7fr)_minmax(340px,1.8fr)_minmax(9.5rem,0.7fr)] grid-rows-[minmax(0,1fr)] items-center gap-3">
        <div className="flex justify-center gap-2">
          <JamChaosControl {...sound} />
          <JamFader
            label="Volume"
            value={settings.volumeDb}
            formattedValue={`${settings.volumeDb.toFixed(1)} dB`}
            {...LIVE_CONTROL_RANGES.volumeDb}
            step={0.5}
            disabled={sound.disabled}
            onChange={(volumeDb) => sound.onChange({ volumeDb })}
          />
        </div>
        <JamPromptPanel state={state} actions={actions} />
        <div className="flex justify-center gap-2">
          {strengthFader("Notes", "noteStrength")}
          {strengthFader("Style", "promptStrength")}
        </div>
      </div>
    </section>
  );
}

function JamKeyboard({ state, actions }: JamViewProps) {
  const { octaveOffset, activeNotes } = state;
  const isBusy = state.busyAction !== null;
  const isComputer = state.settings.midiInputMode === "computer";
  const baseNote = computerBaseNote(octaveOffset);
  const octave = `${octaveOffset < 0 ? "" : "+"}${octaveOffset}`;
  useComputerKeyboardNotes(actions, { enabled: isComputer && !isBusy, octaveOffset });

  return (
    <section className="flex min-h-0 flex-1 flex-col">
      <div className="flex h-9 shrink-0 items-center gap-2 px-4 text-(--instrument-content-60) text-[11px] tabular-nums">
        <Keyboard className="size-3.5" />
        {isComputer ? `Computer keyboard · octave ${octave} · Z / X to shift` : "Pointer keyboard"}
        <span className="ml-auto">{activeNotes.length} active notes</span>
      </div>
      <Piano
        instrument="Jam"
        startNote={isComputer ? baseNote : 48}
        endNote={isComputer ? Math.min(127, baseNote + 24) : 84}
        activeNotes={activeNotes}
        computerBaseNote={isComputer ? baseNote : null}
        disabled={isBusy}
        onNote={(note) => actions.setVirtualNote("pointer", note)}
      />
    </section>
  );
}

function colorForPromptText(text: string) {
  return PROMPT_TEXT_COLORS[(text.charCodeAt(0) || 0) % PROMPT_TEXT_COLORS.length];
}
