import { AlertDialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { modalParts } from "./modal-parts";

export const {
  Root: AlertDialog,
  Content: AlertDialogContent,
  Header: AlertDialogHeader,
  Footer: AlertDialogFooter,
  Title: AlertDialogTitle,
  Description: AlertDialogDescription,
} = modalParts(Primitive, "alert-dialog");

export function AlertDialogAction(props: ComponentProps<typeof Primitive.Action>) {
  return <Primitive.Action data-slot="alert-dialog-action" {...props} />;
}

export function AlertDialogCancel(props: ComponentProps<typeof Primitive.Cancel>) {
  return <Primitive.Cancel data-slot="alert-dialog-cancel" {...props} />;
}
