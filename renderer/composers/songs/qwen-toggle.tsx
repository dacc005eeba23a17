/*
 * Draws a small toggle button that tells its owner whether a blank field may be filled by the
 * model. It keeps no state: the owner passes `enabled` in and gets the wanted value back through
 * `onChange`. One text serves as both the accessible name and the tooltip, and it names what a
 * click would do.
 */
import { Sparkles } from "lucide-react";
import { useContext } from "react";
import { cn } from "../../ui/class-names";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import { FieldContext } from "../fields/field-rows";

interface QwenToggleProps {
  field: string;
  enabled: boolean;
  /** The field has a value of the user's own, which leaves nothing to fill. */
  manualValuePresent: boolean;
  onChange(enabled: boolean): void;
}

/** Leaves a blank field to the language model. */
export function QwenToggle({ field, enabled, manualValuePresent, onChange }: QwenToggleProps) {
  const { disabled } = useContext(FieldContext);
  // A value of the user's own shows the toggle as off without clearing `enabled`, so the earlier
  // choice is back once the field is blank again. The button is disabled meanwhile, so a click can
  // only come when `pressed` equals `enabled`.
  const pressed = enabled && !manualValuePresent;
  const name = pressed ? `Disable Qwen fill for ${field}` : `Let Qwen fill ${field}`;
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger
        aria-label={name}
        aria-pressed={pressed}
        disabled={disabled || manualValuePresent}
        onClick={() => onChange(!pressed)}
        className={cn(
          "grid size-7 place-items-center rounded-[calc(var(--control-radius-lg)-3px)] transition-colors focus-visible:outline-offset-0 disabled:opacity-35",
          pressed
            ? "bg-(color:--owner-action-background) bg-(image:--owner-action-image) text-(color:--owner-action-foreground)"
            : "text-muted-foreground enabled:hover:bg-foreground/10 enabled:hover:text-foreground",
        )}
      >
        <Sparkles className={cn("size-3.5", pressed && "fill-current")} />
      </TooltipTrigger>
      <TooltipContent side="left">{name}</TooltipContent>
    </Tooltip>
  );
}
