/*
 * Renders the bottom strip of the Vorel screen in three columns: transport and volume on the left,
 * note input in the middle, live figures and the stereo meter on the right. The first two read the
 * adapter's state and send every change back through its actions. The meters get only the session
 * object, so they take nothing from the settings. The chosen MIDI input mode decides whether
 * computer keys, a connected source or nothing plays notes, and the on-screen piano follows that
 * same mode.
 */
import { ChevronLeft, ChevronRight, KeyboardMusic, RotateCcw } from "lucide-react";
import { LIVE_CONTROL_RANGES } from "../../../shared/instruments/live-controls";
import { IconButton, TransportButton } from "../controls/buttons";
import { useComputerKeyboardNotes } from "../controls/computer-keys";
import { Range, Selector, type SelectorOption } from "../controls/fields";
import {
  bufferFill,
  droppedFrames,
  LevelBar,
  LiveFigure,
  modelTime,
} from "../controls/live-figures";
import { computerBaseNote, jamNoteName, MAX_OCTAVE_OFFSET } from "../controls/notes";
import { Piano } from "../controls/piano";
import { savedMidiSource } from "../session/midi-input";
import type { LiveSource } from "../session/use-controller";
import type { VorelState, VorelViewAdapter } from "./vorel-controller";

/**
 * Sets source ids apart from the two fixed choices. A source whose id happened to be "off" would
 * still be offered as "midi:off".
 */
const MIDI_PREFIX = "midi:";

export function VorelFooter(adapter: VorelViewAdapter) {
  return (
    <footer className="grid h-32 shrink-0 grid-cols-[250px_minmax(420px,1fr)_210px] border-t bg-black/30">
      <TransportZone {...adapter} />
      <KeyboardZone {...adapter} />
      <MetersZone source={adapter.actions.session} />
    </footer>
  );
}

function TransportZone({ state, actions }: VorelViewAdapter) {
  // One number feeds the text, the slider and its spoken value, so they cannot disagree. The
  // slider obeys `locked`, while play and reset obey `sessionLocked`. With no session the
  // transport shows as not playing.
  const { volumeDb } = state.settings;
  return (
    <div className="flex items-center gap-1.5 pr-5 pl-4">
      <TransportButton
        instrument="Vorel"
        hasShortcut
        isPlaying={state.session?.transport === "playing"}
        disabled={state.sessionLocked}
        onClick={() => actions.toggleTransport()}
      />
      <IconButton
        icon={RotateCcw}
        label="Reset realtime engine"
        disabled={state.sessionLocked}
        onClick={() => actions.resetEngine()}
      />
      <div className="ml-1 flex flex-1 flex-col gap-1">
        <p className="flex justify-between tabular-nums">
          <span className="eyebrow text-(--instrument-content-55)">Volume</span>
          {volumeDb} dB
        </p>
        <Range
          label="Output volume"
          value={volumeDb}
          formattedValue={`${volumeDb} dB`}
          {...LIVE_CONTROL_RANGES.volumeDb}
          step={1}
          disabled={state.locked}
          onChange={(changed) => actions.updateSettings({ volumeDb: changed })}
        />
      </div>
    </div>
  );
}

function KeyboardZone({ state, actions }: VorelViewAdapter) {
  const { settings, octaveOffset, locked } = state;
  const mode = settings.midiInputMode;
  // Letters and octave stay through the instant of an action, in which the keys rest.
  const hasComputerKeys = mode === "computer" && state.session !== null;
  // The octave label and the piano's key marks both use this note, and the hook below gets the
  // same offset, so what is shown and what is played shift together.
  const baseNote = computerBaseNote(octaveOffset);
  useComputerKeyboardNotes(actions, { enabled: hasComputerKeys && !locked, octaveOffset });

  // Undoes the encoding of the selector's values. The two fixed words go through with a null
  // source; anything else loses its first five characters, so "midi:a:b" selects source "a:b" with
  // its own colon kept.
  function chooseInput(choice: string) {
    if (choice === "computer" || choice === "off") void actions.setMidiInput(choice, null);
    else void actions.setMidiInput("midi", choice.slice(MIDI_PREFIX.length));
  }

  // The sign of the step picks the icon, the label and the limit. For -1 the button stops at
  // -MAX_OCTAVE_OFFSET, for 1 at +MAX_OCTAVE_OFFSET, so at either end the other direction stays
  // usable.
  function octaveButton(step: 1 | -1) {
    return (
      <IconButton
        icon={step > 0 ? ChevronRight : ChevronLeft}
        label={step > 0 ? "Octave up" : "Octave down"}
        size="icon-sm"
        disabled={locked || octaveOffset === step * MAX_OCTAVE_OFFSET}
        onClick={() => actions.shiftOctave(step)}
      />
    );
  }

  // The piano covers notes 36 to 96, which is 61 keys. It gets a base note only in computer mode,
  // and its notes are reported under the one name "piano:pointer".
  return (
    <div className="flex min-w-0 flex-col pb-1.5">
      <div className="flex h-10 shrink-0 items-center justify-between">
        <Selector
          label="MIDI input"
          caption={<KeyboardMusic className="size-4" />}
          className="h-7 max-w-72"
          value={mode === "midi" ? MIDI_PREFIX + (settings.selectedMidiSourceId ?? "") : mode}
          options={inputOptions(state)}
          disabled={locked}
          onChange={chooseInput}
        />
        {hasComputerKeys && (
          <div className="flex items-center">
            {octaveButton(-1)}
            <span className="w-7 text-center font-medium tabular-nums">
              {jamNoteName(baseNote)}
            </span>
            {octaveButton(1)}
          </div>
        )}
      </div>
      <Piano
        instrument="Vorel"
        startNote={36}
        endNote={96}
        activeNotes={state.activeNotes}
        computerBaseNote={hasComputerKeys ? baseNote : null}
        disabled={locked || mode === "off"}
        onNote={(note) => actions.setVirtualNote("piano:pointer", note)}
      />
    </div>
  );
}

function inputOptions({ settings, session }: VorelState): SelectorOption<string>[] {
  // Without a session there are no sources, so the list falls back to empty.
  const sources = session?.midiSources.filter(({ connected }) => connected) ?? [];
  const saved = savedMidiSource(settings);
  // Also true while there is no session, because no source can then match the saved id.
  const isAway = saved !== null && !sources.some(({ id }) => id === saved);
  // Built even when nothing is saved, where its value would be "midi:null". The `isAway` check
  // below keeps that entry out of the list.
  const away = {
    value: MIDI_PREFIX + saved,
    text: "Saved MIDI source (disconnected)",
    disabled: true,
  };
  // The disconnected entry gives a saved selection something to show, but being disabled it cannot
  // be picked again.
  return [
    { value: "computer", text: "Computer keyboard" },
    { value: "off", text: "MIDI off" },
    ...(isAway ? [away] : []),
    ...sources.map(({ id, name }) => ({ value: MIDI_PREFIX + id, text: name })),
  ];
}

function MetersZone({ source }: { source: LiveSource }) {
  return (
    <div className="flex items-center justify-end gap-5 pr-5 text-(--instrument-content-55) text-[11px]">
      <p className="flex flex-col gap-1">
        <LiveFigure source={source} read={modelTime} />
        <LiveFigure source={source} read={bufferFill} />
        <LiveFigure source={source} read={droppedFrames} />
      </p>
      <VorelStereoMeter source={source} />
    </div>
  );
}

function VorelStereoMeter({ source }: { source: LiveSource }) {
  // Shared by both channels so that the two bars stay alike. It must not hold a `channel`, since
  // it is spread after that prop and would override it.
  const bar = {
    source,
    upright: true,
    className: "h-19 w-2.5 bg-(image:--instrument-meter-image)",
  };
  return (
    <fieldset
      aria-label="Stereo output level"
      className="grid grid-cols-2 justify-items-center gap-x-1.5 gap-y-1 text-[9px]"
    >
      <LevelBar channel="left" {...bar} />
      <LevelBar channel="right" {...bar} />
      <span>L</span>
      <span>R</span>
    </fieldset>
  );
}
