import type { ComponentProps } from "react";
import { cn } from "./class-names";

interface ProgressProps extends ComponentProps<"div"> {
  /** From 0 to 100. */
  value: number;
  "aria-label": string;
}

/** Takes the colours of the product area around it, and the theme's own outside of one. */
export function Progress({ value, className, ...props }: ProgressProps) {
  return (
    <div
      data-slot="progress"
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      className={cn("h-1.5 overflow-hidden rounded-pill bg-foreground/10", className)}
      {...props}
    >
      <div
        className="h-full rounded-pill bg-(color:--settings-switch-background) bg-(image:--owner-action-image) transition-[width] duration-500 ease-out"
        style={{ width: `${value}%` }}
      />
    </div>
  );
}
