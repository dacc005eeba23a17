import { Slider as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";

/** A slider with one thumb, filled in the accent of the area around it. */
export function Slider({
  className,
  "aria-label": label,
  "aria-description": description,
  "aria-valuetext": valueText,
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="slider"
      className={cn("relative flex h-5 touch-none select-none items-center", className)}
      {...props}
    >
      <Primitive.Track className="relative h-1 grow overflow-hidden rounded-pill bg-foreground/15">
        <Primitive.Range className="absolute h-full bg-[var(--owner-accent,var(--foreground))]" />
      </Primitive.Track>
      <Primitive.Thumb
        aria-label={label}
        aria-description={description}
        aria-valuetext={valueText}
        className="block size-3 rounded-pill bg-foreground transition-[scale] hover:scale-125"
      />
    </Primitive.Root>
  );
}
