import type { ComponentProps } from "react";
import { cn } from "./class-names";

/** A whole card that is one button. */
export function InteractiveCardButton({ className, ...props }: ComponentProps<"button">) {
  return (
    <button
      type="button"
      data-slot="interactive-card-button"
      className={cn("cursor-default", className)}
      {...props}
    />
  );
}
