import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { LIVE_CONTROL_RANGES } from "../../../shared/instruments/live-controls";
import { Range } from "../controls/fields";
import type { VorelViewAdapter } from "./vorel-controller";

export const RACK_UNIT_CLASSES = "rounded-xl border border-(--instrument-outline-8) bg-white/2.5";

const SLIDERS = {
  promptStrength: { label: "Prompt strength", decimals: 1 },
  temperature: { label: "Temperature", decimals: 2 },
  topK: { label: "Top-K", decimals: 0 },
  noteStrength: { label: "Note strength", decimals: 1 },
  drumStrength: { label: "Drum strength", decimals: 1 },
};

export function RackCard({
  icon: Icon,
  title,
  note,
  children,
}: {
  icon: LucideIcon;
  title: string;
  note?: string;
  children: ReactNode;
}) {
  return (
    <section
      className={`${RACK_UNIT_CLASSES} flex grow flex-col justify-between gap-1.5 px-4 py-2.5`}
    >
      <div className="flex h-5 items-center gap-2">
        <Icon className="size-3.5 text-(--instrument-active-indicator)" />
        <h2 className="eyebrow text-(--instrument-content-75)">{title}</h2>
        <span className="ml-auto text-(--instrument-content-52) text-[11px]">{note}</span>
      </div>
      {children}
    </section>
  );
}

export function VorelSliderRow({
  state,
  actions,
  setting,
}: VorelViewAdapter & { setting: keyof typeof SLIDERS }) {
  const { label, decimals } = SLIDERS[setting];
  const value = state.settings[setting];
  const formattedValue = value.toFixed(decimals);
  return (
    <div className="grid grid-cols-[6.5rem_1fr_3rem] items-center gap-3">
      <span className="truncate font-medium">{label}</span>
      <Range
        label={label}
        value={value}
        formattedValue={formattedValue}
        {...LIVE_CONTROL_RANGES[setting]}
        step={1 / 10 ** decimals}
        disabled={state.locked}
        onChange={(changed) => actions.updateSettings({ [setting]: changed })}
      />
      <span className="rounded-md bg-black/40 py-0.5 text-center tabular-nums">
        {formattedValue}
      </span>
    </div>
  );
}
