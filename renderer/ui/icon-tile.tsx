import type { ComponentProps } from "react";
import { cn } from "./class-names";

/** The tinted square that holds the icon of a row or a dialog. */
export function IconTile({ className, ...props }: ComponentProps<"span">) {
  return (
    <span
      data-slot="icon-tile"
      className={cn(
        "flex size-9 shrink-0 items-center justify-center rounded-control bg-wash text-foreground/75 [&_svg:not([class*='size-'])]:size-4.5",
        className,
      )}
      {...props}
    />
  );
}
