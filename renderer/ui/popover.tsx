import { Popover as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";
import { FLOATING_MOTION_CLASSES, sparingMovedFocus } from "./floating-parts";

export function Popover(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="popover" {...props} />;
}

export function PopoverTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="popover-trigger" {...props} />;
}

export function PopoverContent({
  className,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="popover-content"
        onCloseAutoFocus={sparingMovedFocus(onCloseAutoFocus)}
        align="center"
        sideOffset={4}
        collisionPadding={8}
        className={cn(
          "no-drag z-50 flex w-72 max-w-[calc(100vw-1rem)] flex-col gap-3 rounded-card border bg-popover p-4 text-popover-foreground shadow-floating outline-none",
          FLOATING_MOTION_CLASSES,
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  );
}

export function PopoverHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div data-slot="popover-header" className={cn("flex flex-col gap-1", className)} {...props} />
  );
}

export function PopoverTitle({ className, ...props }: ComponentProps<"h2">) {
  return <h2 data-slot="popover-title" className={cn("font-medium", className)} {...props} />;
}
