import { ChevronDown } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "../../ui/class-names";
import type { Choice } from "../../ui/segmented-control";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/select";
import { COMPOSER_CONTROL_CLASSES, type ComposerPresentation } from "./field-looks";

interface ModelSelectProps {
  label: string;
  /** Stands beside a chosen value that wouldn't say by itself what it is. */
  caption?: string;
  /** Empty while nothing is chosen. */
  value: string;
  options: readonly Choice<string>[];
  disabled?: boolean;
  description?: string;
  className?: string;
  onChange(id: string): void;
}

/** The select of the editor presentation, for the model and every other fixed choice. */
export function ModelSelect({
  label,
  caption,
  value,
  options,
  disabled,
  description,
  className,
  onChange,
}: ModelSelectProps) {
  const chosen = options.find(({ id }) => id === value);
  return (
    <Select value={chosen?.id ?? ""} disabled={disabled} onValueChange={onChange}>
      <SelectTrigger
        variant="editor"
        size="editor"
        aria-label={label}
        data-caption={chosen && caption}
        aria-description={description}
        className={cn(
          "h-auto min-h-9 w-full py-1.5 *:data-[slot=select-value]:whitespace-normal font-[family-name:inherit] tracking-normal after:ml-auto after:font-normal after:text-foreground/65 after:text-xs data-caption:after:content-[attr(data-caption)] [&>svg]:order-last",
          className,
        )}
      >
        <SelectValue placeholder={`Choose ${label.toLowerCase()}`}>{chosen?.label}</SelectValue>
      </SelectTrigger>
      <SelectContent
        position="popper"
        align="end"
        collisionPadding={8}
        className="max-h-[min(22rem,var(--radix-select-content-available-height))]"
      >
        {options.map((option) => (
          <SelectItem key={option.id} value={option.id} disabled={option.disabled}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}

export function NativeSelect({
  variant,
  className,
  ...props
}: ComponentProps<"select"> & { variant: ComposerPresentation }) {
  return (
    <div className={cn("relative", variant === "hero" && "text-(color:--hero-field-foreground)")}>
      <select
        className={cn(
          COMPOSER_CONTROL_CLASSES[variant],
          "peer appearance-none truncate pr-7 *:bg-popover *:text-popover-foreground *:disabled:text-muted-foreground",
          className,
        )}
        {...props}
      />
      <ChevronDown className="pointer-events-none absolute inset-y-0 right-2 my-auto size-3.5 opacity-70 peer-disabled:opacity-30" />
    </div>
  );
}
