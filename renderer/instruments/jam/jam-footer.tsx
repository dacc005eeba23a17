import { Activity, Cpu, RefreshCw, TriangleAlert } from "lucide-react";
import { IconButton, ManageModelsButton } from "../controls/buttons";
import { Selector, type SelectorOption } from "../controls/fields";
import { ModelSelector } from "../controls/instrument-frame";
import {
  bufferFill,
  droppedFrames,
  LevelBar,
  LiveFigure,
  modelTime,
  useLiveElement,
} from "../controls/live-figures";
import { midiSourceToReconnect, savedMidiSource } from "../session/midi-input";
import type { LiveSource } from "../session/use-controller";
import type { JamState, JamViewProps } from "./jam-controller";

const COMPUTER = "__computer";
const OFF = "__off";

export function JamFooter({ state, actions }: JamViewProps) {
  const { settings, session } = state;
  const disabled = state.busyAction !== null;
  const retrySourceId = session && midiSourceToReconnect(settings, session);

  function chooseInput(choice: string) {
    if (choice === COMPUTER) void actions.setMidiMode("computer");
    else if (choice === OFF) void actions.setMidiMode("off");
    else void actions.setMidiSource(choice);
  }

  return (
    <footer className="flex h-13 shrink-0 items-center gap-2 border-t px-4">
      <ModelSelector state={state} onChange={(id) => actions.switchModel(id)} />
      <ManageModelsButton disabled={disabled} onClick={() => actions.manageModels()} />
      <span className="mr-1.5 h-5 w-px shrink-0 bg-border" />
      <Selector
        label="Input"
        className="max-w-48"
        value={
          settings.midiInputMode === "computer" ? COMPUTER : (savedMidiSource(settings) ?? OFF)
        }
        options={inputOptions(state)}
        disabled={disabled}
        onChange={chooseInput}
      />
      {retrySourceId && (
        <IconButton
          icon={RefreshCw}
          label="Retry MIDI connection"
          disabled={disabled}
          onClick={() => actions.setMidiSource(retrySourceId)}
        />
      )}
      <JamMeters source={actions.session} />
    </footer>
  );
}

function inputOptions({ settings, session }: JamState): SelectorOption<string>[] {
  const sources = session?.midiSources ?? [];
  const saved = savedMidiSource(settings);
  const isUnlisted = saved !== null && !sources.some(({ id }) => id === saved);
  return [
    { value: COMPUTER, text: "Computer keyboard" },
    ...(isUnlisted ? [{ value: saved, text: "Unavailable MIDI source", disabled: true }] : []),
    ...sources.map(({ id, name, connected }) => ({
      value: id,
      text: connected ? name : `${name} (disconnected)`,
      disabled: !connected,
    })),
    { value: OFF, text: "No selected input" },
  ];
}

function JamMeters({ source }: { source: LiveSource }) {
  const dropped = useLiveElement<HTMLSpanElement>(source, (element, live) =>
    element.toggleAttribute("data-dropping", (live?.metrics?.droppedFrames ?? 0) > 0),
  );
  return (
    <div className="ml-2 flex flex-1 items-center justify-end gap-3 text-[10px] text-muted-foreground [&_svg]:size-3 [&_svg]:shrink-0">
      <fieldset
        aria-label="Stereo output level"
        className="grid min-w-28 max-w-56 flex-1 grid-cols-[auto_1fr] items-center gap-x-1.5 text-[9px]/3"
      >
        L
        <LevelBar source={source} channel="left" className="h-1.5 bg-(image:--jam-meter-image)" />
        R
        <LevelBar source={source} channel="right" className="h-1.5 bg-(image:--jam-meter-image)" />
      </fieldset>
      <span className="flex items-center gap-1 max-sm:hidden">
        <Cpu />
        <LiveFigure source={source} read={modelTime} className="w-8" />
        <span aria-hidden>/</span>
        <LiveFigure source={source} read={bufferFill} className="w-15 text-left" />
      </span>
      <span ref={dropped} className="group flex items-center gap-1 data-dropping:text-destructive">
        <Activity className="group-data-dropping:hidden" />
        <TriangleAlert className="not-group-data-dropping:hidden" />
        <LiveFigure source={source} read={droppedFrames} className="min-w-19 text-left" />
      </span>
    </div>
  );
}
