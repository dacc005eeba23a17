import type { ComponentProps } from "react";
import { cn } from "./class-names";
import { FIELD_CLASSES, TEXT_FIELD_CLASSES } from "./field-parts";

export function Textarea({ className, ...props }: ComponentProps<"textarea">) {
  return (
    <textarea
      data-slot="textarea"
      className={cn(
        "field-sizing-content min-h-16 resize-none py-2",
        FIELD_CLASSES,
        TEXT_FIELD_CLASSES,
        className,
      )}
      {...props}
    />
  );
}
