import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";
import {
  DESCRIPTION_CLASSES,
  FOOTER_CLASSES,
  HEADER_CLASSES,
  OVERLAY_CLASSES,
  PANEL_CLASSES,
  TITLE_CLASSES,
  useReturnFocus,
} from "./modal-parts";

export function Dialog(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="dialog" {...props} />;
}

export function DialogContent(props: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="dialog-overlay" className={OVERLAY_CLASSES} />
      <Panel {...props} />
    </Primitive.Portal>
  );
}

export function DialogHeader({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="dialog-header" className={cn(HEADER_CLASSES, className)} {...props} />;
}

export function DialogFooter({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="dialog-footer" className={cn(FOOTER_CLASSES, className)} {...props} />;
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title data-slot="dialog-title" className={cn(TITLE_CLASSES, className)} {...props} />
  );
}

export function DialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="dialog-description"
      className={cn(DESCRIPTION_CLASSES, className)}
      {...props}
    />
  );
}

export function DialogClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="dialog-close" {...props} />;
}

function Panel({
  className,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const returnFocus = useReturnFocus(onCloseAutoFocus);
  return (
    <Primitive.Content
      data-slot="dialog-content"
      className={cn(PANEL_CLASSES, className)}
      onCloseAutoFocus={returnFocus}
      {...props}
    />
  );
}
