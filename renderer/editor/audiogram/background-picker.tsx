import { Check } from "lucide-react";
import { type ComponentProps, useId, useState } from "react";
import { type AudiogramPalette, isAudiogramColor } from "../../../shared/audiogram-design";
import { APPLE_ACCENT_COLOR } from "../../../shared/product-area-gradients";
import { Input } from "../../ui/input";
import { Popover, PopoverContent, PopoverTrigger } from "../../ui/popover";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import {
  AUDIOGRAM_BACKGROUND_PRESETS,
  type AudiogramBackgroundChange,
  type AudiogramBackgroundId,
  gradientImage,
} from "./backgrounds";

const { pink, yellow, green, cyan, indigo, purple } = APPLE_ACCENT_COLOR;
const RAINBOW = `conic-gradient(${[pink, yellow, green, cyan, indigo, purple, pink].join(", ")})`;

interface AudiogramBackgroundPickerProps {
  selected: AudiogramBackgroundId;
  palette: AudiogramPalette;
  disabled: boolean;
  onChange(change: AudiogramBackgroundChange): void;
}

export function AudiogramBackgroundPicker({
  selected,
  palette,
  disabled,
  onChange,
}: AudiogramBackgroundPickerProps) {
  const swatch = (id: AudiogramBackgroundId) => ({
    selected: selected === id,
    disabled,
    onClick: () => onChange({ select: id }),
  });
  const colorInput = (end: keyof AudiogramPalette) => ({
    value: palette[end],
    disabled,
    onChange: (color: string) => onChange({ end, color }),
  });

  return (
    <fieldset
      aria-label="Audiogram background"
      className="justify-center-safe flex min-w-0 shrink-0 scroll-px-4 gap-2.5 overflow-x-auto px-4 py-4"
    >
      <Popover>
        <PopoverTrigger asChild>
          <Swatch label="Custom gradient" image={RAINBOW} {...swatch("custom")} />
        </PopoverTrigger>
        <PopoverContent
          side="top"
          align="start"
          sideOffset={10}
          aria-label="Custom gradient colors"
          className="w-auto flex-row gap-4"
        >
          <AudiogramColorInput label="Start color" {...colorInput("start")} />
          <AudiogramColorInput label="End color" {...colorInput("end")} />
        </PopoverContent>
      </Popover>
      {AUDIOGRAM_BACKGROUND_PRESETS.map(({ id, label, palette }) => (
        <Swatch key={id} label={label} image={gradientImage(palette)} {...swatch(id)} />
      ))}
    </fieldset>
  );
}

function Swatch({
  label,
  image,
  selected,
  ...button
}: ComponentProps<"button"> & { label: string; image: string; selected: boolean }) {
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger asChild>
        <button
          {...button}
          type="button"
          aria-label={label}
          aria-pressed={selected}
          style={{ backgroundImage: image }}
          className="grid size-8 shrink-0 place-items-center rounded-pill text-white ring-foreground/70 ring-offset-background transition-[scale,opacity] focus-visible:outline-offset-4 enabled:hover:scale-110 disabled:opacity-50 aria-pressed:ring-2 aria-pressed:ring-offset-2"
        >
          {selected && <Check className="size-4 drop-shadow-xs" strokeWidth={3} />}
        </button>
      </TooltipTrigger>
      <TooltipContent side="bottom" sideOffset={4}>
        {label}
      </TooltipContent>
    </Tooltip>
  );
}

interface AudiogramColorInputProps {
  label: string;
  value: string;
  disabled: boolean;
  onChange(color: string): void;
}

function AudiogramColorInput({ label, value, disabled, onChange }: AudiogramColorInputProps) {
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-xs">
        {label}
      </label>
      <div className="flex gap-2">
        <input
          id={id}
          type="color"
          value={value}
          disabled={disabled}
          onChange={(event) => onChange(event.target.value)}
          className="size-8 shrink-0 cursor-pointer overflow-clip rounded-md border [&::-webkit-color-swatch-wrapper]:p-0 [&::-webkit-color-swatch]:border-0"
        />
        <Input
          aria-label={`${label} hex`}
          value={typed ?? value}
          maxLength={7}
          spellCheck={false}
          autoComplete="off"
          disabled={disabled}
          onChange={({ target }) => {
            setTyped(target.value);
            if (isAudiogramColor(target.value)) onChange(target.value);
          }}
          onBlur={() => setTyped(null)}
          className="w-22 font-mono tabular-nums"
        />
      </div>
    </div>
  );
}
