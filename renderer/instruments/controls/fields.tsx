/*
 * Draws the labelled slider, switch and drop-down list of the instruments. Their values belong to
 * the caller: the current one comes in as a prop, and a change goes out through `onChange` and
 * shows once the caller passes the new value back. The one thing kept here is whether a `Selector`
 * has its list open. `Range` and `Selector` stay in place when disabled and drop the change
 * themselves.
 */
import { type ComponentProps, type CSSProperties, type ReactNode, useId, useState } from "react";
import { cn } from "../../ui/class-names";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/select";
import { Switch } from "../../ui/switch";

// As with the buttons, none of these gives up the focus when it is disabled.

export interface RangeProps extends Pick<ComponentProps<"input">, "id" | "className"> {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  /** The value as it is shown. */
  formattedValue: string;
  disabled: boolean;
  onChange(value: number): void;
}

/** Painted in `--range-color`. */
export function Range({
  label,
  formattedValue,
  disabled,
  onChange,
  className,
  ...range
}: RangeProps) {
  // The filled share of the track, handed to the stylesheet as `--fill`: 5 in a range of 0 to 20
  // gives 0.25. `max` must differ from `min`, or this divides by zero.
  const fill = (range.value - range.min) / (range.max - range.min);
  return (
    <input
      type="range"
      aria-label={label}
      aria-valuetext={formattedValue}
      aria-disabled={disabled || undefined}
      className={cn("instrument-range aria-disabled:animate-dim", className)}
      style={{ "--fill": fill } as CSSProperties}
      onChange={(event) => disabled || onChange(Number(event.target.value))}
      {...range}
    />
  );
}

export interface ToggleProps {
  label: string;
  detail?: string;
  checked: boolean;
  disabled: boolean;
  onChange(checked: boolean): void;
  className?: string;
}

/**
 * The generated id ties the label to the switch, so that a click on the caption flips it too.
 * `state` carries `checked` and `disabled` straight to the `Switch`.
 */
export function Toggle({ label, detail, onChange, className, ...state }: ToggleProps) {
  const id = useId();
  return (
    <label htmlFor={id} className={cn("flex items-center justify-between gap-3", className)}>
      <Caption label={label} detail={detail} />
      <Switch
        id={id}
        aria-label={label}
        className="data-[state=checked]:bg-(color:--instrument-action-background)"
        onCheckedChange={onChange}
        {...state}
      />
    </label>
  );
}

export function Caption({ label, detail }: { label: string; detail?: string }) {
  return (
    <span className="flex min-w-0 flex-col gap-0.5">
      <span className="truncate font-medium">{label}</span>
      {detail && (
        <span className="text-pretty text-(--instrument-content-55) text-xs">{detail}</span>
      )}
    </span>
  );
}

export interface SelectorOption<Value extends string> {
  value: Value;
  text: string;
  disabled?: boolean;
}

/**
 * `caption` falls back on the label only when it is undefined; null leaves the visible text out,
 * while `label` still names the trigger for a screen reader. The visible caption is hidden from
 * it, or the name would be read twice.
 */
export function Selector<Value extends string>({
  label,
  caption = label,
  value,
  options,
  disabled,
  onChange,
  keepsWidth = false,
  className,
}: {
  label: string;
  /** What stands before the selector, if not its label. */
  caption?: ReactNode;
  value: Value;
  options: SelectorOption<Value>[];
  disabled: boolean;
  onChange(value: Value): void;
  /** In a crowded row, the others give way. */
  keepsWidth?: boolean;
  className?: string;
}) {
  // Held here so that a disabled selector can refuse to open. A list that was open before it
  // became disabled stays open, which is why `onValueChange` checks `disabled` again.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className={cn("flex min-w-0 items-center gap-2", keepsWidth && "shrink-0")}>
      {caption && (
        <span aria-hidden className="eyebrow text-(--instrument-content-55)">
          {caption}
        </span>
      )}
      <Select
        value={value}
        open={isOpen}
        onOpenChange={(open) => setIsOpen(open && !disabled)}
        onValueChange={(chosen) => disabled || onChange(chosen as Value)}
      >
        <SelectTrigger
          aria-label={label}
          aria-disabled={disabled || undefined}
          className={cn("min-w-0 text-xs aria-disabled:animate-dim", className)}
        >
          <SelectValue />
        </SelectTrigger>
        <SelectContent position="popper">
          {options.map((option) => (
            <SelectItem key={option.value} value={option.value} disabled={option.disabled}>
              {option.text}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  );
}
