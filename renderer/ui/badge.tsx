import type { ComponentProps } from "react";
import { cn } from "./class-names";

export function Badge({ className, ...props }: ComponentProps<"span">) {
  return (
    <span
      data-slot="badge"
      className={cn(
        "control-text inline-flex h-5 max-w-full shrink-0 items-center gap-1.5 whitespace-nowrap rounded-control bg-wash px-2 font-medium text-[0.6875rem] text-foreground/80 [&_svg]:size-3",
        className,
      )}
      {...props}
    />
  );
}
