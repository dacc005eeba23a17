/*
 * Builds the settings sheet of an instrument and the rows that fill it. The general rows put a
 * slider, a switch or a selector into one bordered box; the rows for sampling, buffer and drums
 * are made from them and bound to fields of `LiveControls`. Each of those sends back only the
 * field that changed, for the caller to merge into its settings.
 */
import { SlidersHorizontal } from "lucide-react";
import { type ReactNode, useId } from "react";
import {
  LIVE_CONTROL_RANGES,
  type LiveBufferFrames,
  type LiveControls,
} from "../../../shared/instruments/live-controls";
import { Badge } from "../../ui/badge";
import { Notice } from "../../ui/notice";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "../../ui/sheet";
import { IconButton } from "./buttons";
import { Caption, Range, type RangeProps, Selector, Toggle, type ToggleProps } from "./fields";

const ROW_CLASSES = "rounded-xl border border-(--instrument-outline-8) bg-white/3 px-3.5 py-3";

/**
 * Select values are strings, so `AudioBufferRow` turns the number into one and back again.
 */
const BUFFER_OPTIONS = [
  { value: "2048", text: "2,048 frames · lowest latency" },
  { value: "4096", text: "4,096 frames · balanced" },
  { value: "8192", text: "8,192 frames · most stable" },
];

/** What the rows of some controls need. */
interface ControlRowProps<Name extends keyof LiveControls> {
  /**
   * Narrowed to the fields a row names, so that an instrument needs to have only those and not all
   * of `LiveControls`.
   */
  settings: Pick<LiveControls, Name>;
  disabled: boolean;
  onChange(change: Partial<Pick<LiveControls, Name>>): void;
}

/**
 * `disabled` bars only the button that opens the sheet. The rows come in as children, and each
 * needs its own `disabled`. The error sticks to the top, in view while the rows scroll beneath it.
 */
export function SettingsSheet({
  title,
  description,
  disabled,
  error,
  children,
}: {
  title: string;
  description: string;
  disabled: boolean;
  /** Shown here too: what lies behind the sheet is neither seen nor read out. */
  error: string | null;
  children: ReactNode;
}) {
  return (
    <Sheet>
      <SheetTrigger asChild>
        <IconButton icon={SlidersHorizontal} label={title} disabled={disabled} />
      </SheetTrigger>
      <SheetContent className="gap-2.5 text-[0.8125rem] *:shrink-0 sm:max-w-100">
        <SheetHeader className="mb-2 gap-1">
          <SheetTitle>{title}</SheetTitle>
          <SheetDescription>{description}</SheetDescription>
        </SheetHeader>
        {error && (
          <div className="-mx-6 -top-6 sticky z-1 bg-popover px-6 py-2.5">
            <Notice>{error}</Notice>
          </div>
        )}
        {children}
      </SheetContent>
    </Sheet>
  );
}

/**
 * The row makes its own id to join label and slider. Pass none in `range`: it is spread later and
 * would win, and the label would then point at nothing.
 */
export function SettingsSliderRow({ detail, ...range }: RangeProps & { detail: string }) {
  const id = useId();
  return (
    <label htmlFor={id} className={`${ROW_CLASSES} flex flex-col gap-2`}>
      <span className="flex items-start justify-between gap-3">
        <Caption label={range.label} detail={detail} />
        <Badge className="w-12 justify-center tabular-nums">{range.formattedValue}</Badge>
      </span>
      <Range id={id} {...range} />
    </label>
  );
}

/**
 * A `className` from the caller replaces the classes of the row, as the spread comes after them.
 */
export function SettingsToggleRow(toggle: ToggleProps) {
  return <Toggle className={ROW_CLASSES} {...toggle} />;
}

/**
 * The row draws the label itself, above the selector, so the selector's own caption is turned off
 * with null. Undefined would bring the label back and show it twice.
 */
export function SettingsSelectorRow<Value extends string>({
  detail,
  ...selector
}: Parameters<typeof Selector<Value>>[0] & { detail?: string }) {
  return (
    <div className={`${ROW_CLASSES} flex flex-col gap-2`}>
      <Caption label={selector.label} detail={detail} />
      <Selector caption={null} className="w-full" {...selector} />
    </div>
  );
}

/**
 * The limits come from `LIVE_CONTROL_RANGES`, and the steps are set after that spread, so they
 * hold whatever the ranges contain. Moving the first slider to 0.85 sends `{ temperature: 0.85 }`
 * and leaves `topK` out.
 */
export function SamplingRows({
  settings: { temperature, topK },
  temperatureDetail,
  formattedTemperature,
  disabled,
  onChange,
}: ControlRowProps<"temperature" | "topK"> & {
  temperatureDetail: string;
  formattedTemperature: string;
}) {
  return (
    <>
      <SettingsSliderRow
        label="Temperature"
        detail={temperatureDetail}
        value={temperature}
        formattedValue={formattedTemperature}
        {...LIVE_CONTROL_RANGES.temperature}
        step={0.01}
        disabled={disabled}
        onChange={(temperature) => onChange({ temperature })}
      />
      <SettingsSliderRow
        label="Top K"
        detail="Controls the breadth of token choices during generation."
        value={topK}
        formattedValue={String(topK)}
        {...LIVE_CONTROL_RANGES.topK}
        step={1}
        disabled={disabled}
        onChange={(topK) => onChange({ topK })}
      />
    </>
  );
}

/**
 * The cast is not checked at run time. It holds because a choice can only come from
 * `BUFFER_OPTIONS`, so a new option there must also be a valid `LiveBufferFrames`.
 */
export function AudioBufferRow({ settings, disabled, onChange }: ControlRowProps<"bufferFrames">) {
  return (
    <SettingsSelectorRow
      label="Audio buffer"
      value={String(settings.bufferFrames)}
      options={BUFFER_OPTIONS}
      disabled={disabled}
      onChange={(frames) => onChange({ bufferFrames: Number(frames) as LiveBufferFrames })}
    />
  );
}

export function NoDrumsRow({ settings, disabled, onChange }: ControlRowProps<"drumless">) {
  return (
    <SettingsToggleRow
      label="No drums"
      detail="Steer the model away from generated percussion."
      checked={settings.drumless}
      disabled={disabled}
      onChange={(drumless) => onChange({ drumless })}
    />
  );
}
