import { Undo2 } from "lucide-react";
import { DEFAULT_LIVE_CONTROLS } from "../../../shared/instruments/live-controls";
import { InstrumentButton } from "../controls/buttons";
import {
  AudioBufferRow,
  NoDrumsRow,
  SamplingRows,
  SettingsSheet,
  SettingsToggleRow,
} from "../controls/settings-sheet";
import type { JamControls } from "./jam-controller";

const { volumeDb: _volume, muted: _muted, ...RESTORED_CONTROLS } = DEFAULT_LIVE_CONTROLS;

export function JamSettingsSheet({
  error,
  ...rows
}: {
  settings: JamControls;
  disabled: boolean;
  error: string | null;
  onChange(change: Partial<JamControls>): void;
}) {
  const { settings, disabled, onChange } = rows;
  const { temperature } = settings;
  return (
    <SettingsSheet
      title="Jam settings"
      description="Fine-tune generation, rhythm, and audio buffering for this instrument."
      disabled={disabled}
      error={error}
    >
      <SamplingRows
        temperatureDetail="Higher values make each generated frame less predictable."
        formattedTemperature={temperature.toFixed(Number.isInteger(temperature) ? 0 : 2)}
        {...rows}
      />
      <AudioBufferRow {...rows} />
      <NoDrumsRow {...rows} />
      <SettingsToggleRow
        label="Auto-Strum"
        detail="Translate held chords into articulated note onsets."
        checked={settings.autoStrumEnabled}
        disabled={disabled}
        onChange={(autoStrumEnabled) => onChange({ autoStrumEnabled })}
      />
      <InstrumentButton
        variant="outline"
        className="mt-1.5"
        disabled={disabled}
        onClick={() => onChange(RESTORED_CONTROLS)}
      >
        <Undo2 />
        Restore defaults
      </InstrumentButton>
    </SettingsSheet>
  );
}
