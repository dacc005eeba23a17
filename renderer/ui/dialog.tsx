import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { modalParts } from "./modal-parts";

export const {
  Root: Dialog,
  Content: DialogContent,
  Header: DialogHeader,
  Footer: DialogFooter,
  Title: DialogTitle,
  Description: DialogDescription,
} = modalParts(Primitive, "dialog");

export function DialogClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="dialog-close" {...props} />;
}
