import { Orbit, RotateCcw } from "lucide-react";
import {
  COLLIDER_DEFAULT_SETTINGS,
  type ColliderSettingsView,
} from "../../../shared/instruments/instrument-settings";
import { InstrumentButton } from "../controls/buttons";
import type { SelectorOption } from "../controls/fields";
import {
  AudioBufferRow,
  NoDrumsRow,
  SamplingRows,
  SettingsSelectorRow,
  SettingsSheet,
  SettingsSliderRow,
  SettingsToggleRow,
} from "../controls/settings-sheet";
import { percentOf } from "../mix/stage-geometry";
import { savedMidiSource } from "../session/midi-input";
import type { ColliderState, ColliderViewProps } from "./collider-controller";
import { physicsSpeedToSlider, sliderToPhysicsSpeed } from "./collider-physics";

const OFF = "__off";

const { temperature, topK, bufferFrames, drumless } = COLLIDER_DEFAULT_SETTINGS;
const GENERATION_DEFAULTS = { temperature, topK, bufferFrames, drumless };

export function ColliderSettingsSheet({ state, actions }: ColliderViewProps) {
  const { settings } = state;
  const disabled = state.busyAction !== null;
  const onChange = (patch: Partial<ColliderSettingsView>) => actions.updateSettings(patch);
  const rows = { settings, disabled, onChange };
  return (
    <SettingsSheet
      title="Collider settings"
      description="Tune generation, motion, MIDI input, and output stability."
      disabled={disabled}
      error={state.error}
    >
      <SamplingRows
        temperatureDetail="Higher values make generated frames less predictable."
        formattedTemperature={settings.temperature.toFixed(2)}
        {...rows}
      />
      <SettingsSliderRow
        label="Motion speed"
        detail="Uses a square response curve for precise slow movement."
        {...motionRange({ state, actions })}
      />
      <SettingsToggleRow
        label="Collisions"
        detail="Prompt nodes and the listener exchange momentum when they meet."
        checked={settings.collisionsEnabled}
        disabled={disabled}
        onChange={(collisionsEnabled) => onChange({ collisionsEnabled })}
      />
      <NoDrumsRow {...rows} />
      <AudioBufferRow {...rows} />
      <SettingsSelectorRow
        label="CoreMIDI input"
        detail="The Tolmira virtual destination remains available to other MIDI apps."
        value={savedMidiSource(settings) ?? OFF}
        options={midiOptions(state)}
        disabled={disabled || !state.session}
        onChange={(choice) => actions.selectMidiSource(choice === OFF ? null : choice)}
      />
      <InstrumentButton
        variant="outline"
        className="mt-1.5"
        disabled={disabled}
        onClick={() => onChange(GENERATION_DEFAULTS)}
      >
        <RotateCcw />
        Restore generation defaults
      </InstrumentButton>
      <InstrumentButton
        variant="outline"
        disabled={disabled}
        onClick={() => actions.resetSurface()}
      >
        <Orbit />
        Reset surface
      </InstrumentButton>
    </SettingsSheet>
  );
}

/** The speed of motion, for the slider here and the one on the stage. */
export function motionRange({ state, actions }: ColliderViewProps) {
  const value = physicsSpeedToSlider(state.settings.physicsSpeed);
  return {
    value,
    formattedValue: `${percentOf(value)}%`,
    min: 0,
    max: 1,
    step: 0.01,
    disabled: state.busyAction !== null,
    onChange: (position: number) =>
      actions.updateSettings({ physicsSpeed: sliderToPhysicsSpeed(position) }),
  };
}

function midiOptions({ settings, session }: ColliderState): SelectorOption<string>[] {
  const sources = session?.midiSources ?? [];
  const saved = savedMidiSource(settings);
  const isUnlisted = saved !== null && !sources.some(({ id }) => id === saved);
  return [
    { value: OFF, text: "Off" },
    ...(isUnlisted ? [{ value: saved, text: "Saved source · disconnected" }] : []),
    ...sources.map(({ id, name, connected }) => ({
      value: id,
      text: connected ? name : `${name} · disconnected`,
      disabled: !connected,
    })),
  ];
}
