import type { ComponentProps } from "react";
import { cn } from "./class-names";

const JOINED_CLASSES = {
  horizontal:
    "[&>:not(:first-child)]:rounded-l-none [&>:not(:first-child)]:border-l-0 [&>:not(:last-child)]:rounded-r-none",
  vertical:
    "flex-col [&>:not(:first-child)]:rounded-t-none [&>:not(:first-child)]:border-t-0 [&>:not(:last-child)]:rounded-b-none",
};

/** Joins its children into one control. Groups inside a group are spaced apart instead. */
export function ButtonGroup({
  orientation = "horizontal",
  className,
  ...props
}: ComponentProps<"div"> & { orientation?: keyof typeof JOINED_CLASSES }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div
      role="group"
      data-slot="button-group"
      data-orientation={orientation}
      className={cn(
        "flex w-fit items-stretch *:focus-visible:relative *:focus-visible:z-10 has-[>[data-slot=button-group]]:gap-2 [&>input]:flex-1",
        JOINED_CLASSES[orientation],
        className,
      )}
      {...props}
    />
  );
}
