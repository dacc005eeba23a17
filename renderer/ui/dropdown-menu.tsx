import { Check, ChevronRight } from "lucide-react";
import { DropdownMenu as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";
import {
  FLOATING_MOTION_CLASSES,
  LIST_CLASSES,
  LIST_ITEM_CLASSES,
  sparingMovedFocus,
} from "./floating-parts";

interface Inset {
  /** Indents the item as if it had an icon. */
  inset?: boolean;
}

export function DropdownMenu(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="dropdown-menu" {...props} />;
}

export function DropdownMenuTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="dropdown-menu-trigger" {...props} />;
}

export function DropdownMenuContent({
  className,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        onCloseAutoFocus={sparingMovedFocus(onCloseAutoFocus)}
        align="start"
        sideOffset={4}
        collisionPadding={8}
        className={cn(
          LIST_CLASSES,
          FLOATING_MOTION_CLASSES,
          "max-h-(--radix-dropdown-menu-content-available-height) w-(--radix-dropdown-menu-trigger-width) min-w-32",
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  );
}

export function DropdownMenuItem({
  inset,
  variant = "default",
  className,
  ...props
}: ComponentProps<typeof Primitive.Item> & Inset & { variant?: "default" | "destructive" }) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      data-inset={inset || undefined}
      data-variant={variant}
      className={cn(
        LIST_ITEM_CLASSES,
        "data-[variant=destructive]:text-destructive data-[variant=destructive]:focus:bg-destructive/10",
        className,
      )}
      {...props}
    />
  );
}

export function DropdownMenuCheckboxItem({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem> & Inset) {
  return (
    <Primitive.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      data-inset={inset || undefined}
      className={cn(LIST_ITEM_CLASSES, "pr-8", className)}
      {...props}
    >
      {children}
      <Primitive.ItemIndicator
        data-slot="dropdown-menu-checkbox-item-indicator"
        className="absolute right-2"
      >
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.CheckboxItem>
  );
}

export function DropdownMenuSeparator({
  className,
  ...props
}: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="dropdown-menu-separator"
      className={cn("-mx-1 my-1 h-px bg-border", className)}
      {...props}
    />
  );
}

export function DropdownMenuSub(props: ComponentProps<typeof Primitive.Sub>) {
  return <Primitive.Sub data-slot="dropdown-menu-sub" {...props} />;
}

export function DropdownMenuSubTrigger({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & Inset) {
  return (
    <Primitive.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      data-inset={inset || undefined}
      className={cn(LIST_ITEM_CLASSES, "data-[state=open]:bg-foreground/8", className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto text-muted-foreground" />
    </Primitive.SubTrigger>
  );
}

export function DropdownMenuSubContent({
  className,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        data-slot="dropdown-menu-sub-content"
        collisionPadding={8}
        className={cn(
          LIST_CLASSES,
          FLOATING_MOTION_CLASSES,
          "max-h-(--radix-dropdown-menu-content-available-height) min-w-24 shadow-(--floating-submenu-shadow)",
          className,
        )}
        {...props}
      />
    </Primitive.Portal>
  );
}
