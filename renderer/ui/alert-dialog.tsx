import { AlertDialog as Primitive } from "radix-ui";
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

export function AlertDialog(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="alert-dialog" {...props} />;
}

export function AlertDialogContent(props: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="alert-dialog-overlay" className={OVERLAY_CLASSES} />
      <Panel {...props} />
    </Primitive.Portal>
  );
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div data-slot="alert-dialog-header" className={cn(HEADER_CLASSES, className)} {...props} />
  );
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div data-slot="alert-dialog-footer" className={cn(FOOTER_CLASSES, className)} {...props} />
  );
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="alert-dialog-title"
      className={cn(TITLE_CLASSES, className)}
      {...props}
    />
  );
}

export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="alert-dialog-description"
      className={cn(DESCRIPTION_CLASSES, className)}
      {...props}
    />
  );
}

export function AlertDialogAction(props: ComponentProps<typeof Primitive.Action>) {
  return <Primitive.Action data-slot="alert-dialog-action" {...props} />;
}

export function AlertDialogCancel(props: ComponentProps<typeof Primitive.Cancel>) {
  return <Primitive.Cancel data-slot="alert-dialog-cancel" {...props} />;
}

function Panel({
  className,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const returnFocus = useReturnFocus(onCloseAutoFocus);
  return (
    <Primitive.Content
      data-slot="alert-dialog-content"
      className={cn(PANEL_CLASSES, className)}
      onCloseAutoFocus={returnFocus}
      {...props}
    />
  );
}
