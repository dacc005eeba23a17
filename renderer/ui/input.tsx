import type { ComponentProps } from "react";
import { cn } from "./class-names";
import { FIELD_CLASSES, TEXT_FIELD_CLASSES } from "./field-parts";

export function Input({ className, ...props }: ComponentProps<"input">) {
  return (
    <input
      data-slot="input"
      className={cn("h-8", FIELD_CLASSES, TEXT_FIELD_CLASSES, className)}
      {...props}
    />
  );
}
