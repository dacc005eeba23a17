import { FolderCog, type LucideIcon, Pause, Play } from "lucide-react";
import type { ReactNode } from "react";
import { Button, type ButtonProps } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Spinner } from "../../ui/spinner";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";

/**
 * Every action locks the controls for an instant. So a disabled button keeps the focus and its
 * tooltip, and dims only after a moment.
 */
export function InstrumentButton({ disabled, onClick, className, ...props }: ButtonProps) {
  return (
    <Button
      variant="ghost"
      aria-disabled={disabled || undefined}
      onClick={disabled ? undefined : onClick}
      className={cn("aria-disabled:animate-dim aria-disabled:opacity-100", className)}
      {...props}
    />
  );
}

interface IconButtonProps extends ButtonProps {
  icon: LucideIcon;
  label: string;
  tooltip?: ReactNode;
  spinning?: boolean;
}

export function IconButton({ icon: Icon, label, tooltip, spinning, ...props }: IconButtonProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <InstrumentButton size="icon" aria-label={label} {...props}>
          {spinning ? <Spinner /> : <Icon />}
        </InstrumentButton>
      </TooltipTrigger>
      <TooltipContent className="wrap-anywhere">{tooltip ?? label}</TooltipContent>
    </Tooltip>
  );
}

export function TransportButton({
  instrument,
  isPlaying,
  hasShortcut = false,
  className,
  ...props
}: Omit<IconButtonProps, "icon" | "label"> & {
  instrument: string;
  isPlaying: boolean;
  hasShortcut?: boolean;
}) {
  const verb = isPlaying ? "Pause" : "Play";
  return (
    <IconButton
      icon={isPlaying ? Pause : Play}
      label={`${verb} ${instrument}`}
      tooltip={hasShortcut ? `${verb} · Space` : verb}
      className={cn(
        "size-10 bg-(--instrument-action-surface) text-(--instrument-action-foreground) shadow-[0_4px_14px_rgb(0_0_0/0.3)] hover:bg-(--instrument-action-hover) [&_svg:not([data-slot])]:fill-current",
        className,
      )}
      {...props}
    />
  );
}

export function ManageModelsButton(props: ButtonProps) {
  return <IconButton icon={FolderCog} label="Manage models" {...props} />;
}

/** A row of buttons of which one is pressed. */
export function ModeSwitch<Mode extends string>({
  label,
  modes,
  mode,
  disabled,
  onChange,
  className,
}: {
  label: string;
  modes: readonly { id: Mode; label: string; icon?: LucideIcon }[];
  mode: Mode;
  disabled: boolean;
  onChange(mode: Mode): void;
  className?: string;
}) {
  return (
    <fieldset aria-label={label} className={cn("flex gap-0.5 rounded-full p-1", className)}>
      {modes.map(({ id, label, icon: Icon }) => (
        <InstrumentButton
          key={id}
          size="sm"
          className="px-3.5 font-semibold aria-pressed:bg-(--pressed-surface) aria-pressed:text-(--pressed-ink)"
          aria-pressed={id === mode}
          disabled={disabled}
          onClick={() => onChange(id)}
        >
          {Icon && <Icon />}
          {label}
        </InstrumentButton>
      ))}
    </fieldset>
  );
}
