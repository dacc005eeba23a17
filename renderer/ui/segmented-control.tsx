import { cn } from "./class-names";

export interface Choice<Id extends string> {
  id: Id;
  label: string;
  disabled?: boolean;
}

interface SegmentedControlProps<Id extends string> {
  value: Id;
  options: readonly Choice<Id>[];
  disabled?: boolean;
  appearance?: "default" | "hero";
  size?: "default" | "compact";
  ariaLabel: string;
  className?: string;
  /** Also called for the option that is selected already. */
  onChange(id: Id): void;
}

export function GeneratedAudioSegmentedControl<Id extends string>({
  value,
  options,
  disabled,
  appearance = "default",
  size = "default",
  ariaLabel,
  className,
  onChange,
}: SegmentedControlProps<Id>) {
  const look = LOOKS[appearance];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a grid item that shrinks
    <div
      role="group"
      data-slot="segmented-control"
      aria-label={ariaLabel}
      className={cn("grid auto-cols-fr grid-flow-col rounded-lg p-0.5", look.group, className)}
    >
      {options.map((option) => (
        <button
          key={option.id}
          type="button"
          aria-pressed={option.id === value}
          disabled={disabled || option.disabled}
          onClick={() => onChange(option.id)}
          className={cn(
            "control-text truncate rounded-[calc(var(--control-radius-lg)-2px)] border border-transparent px-1.5 font-medium text-xs transition-[color,background-color,border-color,box-shadow] first-letter:[text-transform:var(--control-case-capitalize)] focus-visible:z-10 focus-visible:outline-offset-0 disabled:opacity-50",
            size === "compact" ? "h-7" : "h-8",
            option.id === value ? look.selected : look.idle,
          )}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}

const LOOKS = {
  default: {
    group: "bg-wash",
    selected: "border-foreground/10 bg-background font-semibold shadow-xs dark:bg-white/12",
    idle: "text-foreground/65 enabled:hover:text-foreground",
  },
  hero: {
    group:
      "bg-(color:--hero-field-surface) text-(color:--hero-field-foreground) outline-1 outline-current/5 -outline-offset-1",
    selected: "border-foreground/10 bg-white font-semibold shadow-xs dark:bg-white/20",
    idle: "text-current/70 enabled:hover:text-current",
  },
};
