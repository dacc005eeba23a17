import { X } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "./button";
import { cn } from "./class-names";
import { modalParts } from "./modal-parts";
import { SecondClickGuard } from "./second-click-guard";
import { useReturnFocus } from "./use-return-focus";

const parts = modalParts(Primitive, "sheet");

export const {
  Root: Sheet,
  Header: SheetHeader,
  Title: SheetTitle,
  Description: SheetDescription,
} = parts;

export function SheetTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="sheet-trigger" {...props} />;
}

interface SheetContentProps extends ComponentProps<typeof Primitive.Content> {
  side?: keyof typeof SIDE_CLASSES;
  showCloseButton?: boolean;
}

export function SheetContent(props: SheetContentProps) {
  return (
    <parts.Layer>
      <Panel {...props} />
    </parts.Layer>
  );
}

const SIDE_CLASSES = {
  right: "inset-y-0 right-0 w-3/4 [--away-x:100%] sm:max-w-sm",
  left: "inset-y-0 left-0 w-3/4 [--away-x:-100%] sm:max-w-sm",
  top: "inset-x-0 top-0 [--away-y:-100%]",
  bottom: "inset-x-0 bottom-0 [--away-y:100%]",
};

function Panel({
  side = "right",
  showCloseButton = true,
  className,
  children,
  onCloseAutoFocus,
  ...props
}: SheetContentProps) {
  const returnFocus = useReturnFocus(onCloseAutoFocus);
  return (
    <Primitive.Content
      data-slot="sheet-content"
      data-side={side}
      className={cn(
        "no-drag fixed z-50 flex flex-col gap-5 overflow-y-auto border-(length:--floating-outline-width) bg-popover p-6 text-popover-foreground shadow-floating outline-none ring-(color:--floating-ring) ring-1 data-[state=closed]:animate-slide-out data-[state=open]:animate-slide-in",
        SIDE_CLASSES[side],
        className,
      )}
      onCloseAutoFocus={returnFocus}
      {...props}
    >
      {children}
      {showCloseButton && (
        <Primitive.Close data-slot="sheet-close" asChild>
          <Button variant="ghost" size="icon-sm" className="no-drag absolute top-3 right-3">
            <X />
            <span className="sr-only">Close</span>
          </Button>
        </Primitive.Close>
      )}
      <SecondClickGuard />
    </Primitive.Content>
  );
}
