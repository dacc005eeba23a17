import { type ReactNode, useId } from "react";
import { Range, type RangeProps } from "../controls/fields";

export function JamFader(range: RangeProps) {
  const id = useId();
  return (
    <label htmlFor={id}>
      <FaderColumn label={range.label} formattedValue={range.formattedValue}>
        <Range id={id} className="instrument-fader" {...range} />
      </FaderColumn>
    </label>
  );
}

export function FaderColumn({
  label,
  formattedValue,
  children,
}: Pick<RangeProps, "label" | "formattedValue"> & { children: ReactNode }) {
  return (
    <span className="flex w-18 flex-col items-center gap-3">
      <span className="w-full whitespace-nowrap rounded-full bg-white/35 py-1 text-center font-semibold text-[11px] tabular-nums">
        {formattedValue}
      </span>
      {children}
      <span className="eyebrow font-semibold">{label}</span>
    </span>
  );
}
