import { cva, type VariantProps } from "class-variance-authority";
import { Check, ChevronDown, ChevronUp } from "lucide-react";
import { Select as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";
import { FIELD_CLASSES } from "./field-parts";
import { FLOATING_MOTION_CLASSES, LIST_CLASSES, LIST_ITEM_CLASSES } from "./floating-parts";

export function Select({ onValueChange, ...props }: ComponentProps<typeof Primitive.Root>) {
  // Inside a form the primitive can report an empty value by itself. No option has that value.
  return (
    <Primitive.Root onValueChange={(value) => value !== "" && onValueChange?.(value)} {...props} />
  );
}

const triggerVariants = cva(
  [
    FIELD_CLASSES,
    "flex w-fit max-w-full select-none items-center justify-between gap-2 whitespace-nowrap pr-2 pl-2.5 font-(family-name:--control-font) tracking-(--control-tracking) data-placeholder:text-muted-foreground *:data-[slot=select-value]:truncate [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
  ],
  {
    variants: {
      variant: {
        default:
          "border-input bg-(color:--field-background-mode) focus-visible:border-(color:--field-focus-border) dark:hover:bg-(color:--field-hover-background-dark)",
        editor:
          "border-(color:--editor-field-border) bg-(color:--editor-field-background) text-left text-foreground hover:bg-(color:--editor-field-hover)",
      },
      size: {
        default: "h-8 text-[0.8125rem]",
        sm: "h-7 rounded-md text-xs",
        editor: "h-9 font-medium text-sm",
      },
    },
    defaultVariants: { variant: "default", size: "default" },
  },
);

export function SelectTrigger({
  variant,
  size,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Trigger> & VariantProps<typeof triggerVariants>) {
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      className={cn(triggerVariants({ variant, size }), className)}
      {...props}
    >
      {children}
      <Primitive.Icon asChild>
        <ChevronDown className="size-3.5 text-muted-foreground" />
      </Primitive.Icon>
    </Primitive.Trigger>
  );
}

export function SelectValue(props: ComponentProps<typeof Primitive.Value>) {
  return <Primitive.Value data-slot="select-value" {...props} />;
}

export function SelectContent({
  position = "item-aligned",
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  const besideTrigger = position === "popper";
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="select-content"
        data-align-trigger={!besideTrigger}
        position={position}
        align="center"
        sideOffset={4}
        className={cn(
          LIST_CLASSES,
          "max-h-(--radix-select-content-available-height) min-w-32 p-0",
          besideTrigger && FLOATING_MOTION_CLASSES,
          className,
        )}
        {...props}
      >
        <SelectScrollUpButton />
        <Primitive.Viewport
          data-position={position}
          className="p-1 data-[position=popper]:min-w-(--radix-select-trigger-width)"
        >
          {children}
        </Primitive.Viewport>
        <SelectScrollDownButton />
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export function SelectItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      data-slot="select-item"
      className={cn(LIST_ITEM_CLASSES, "pr-8", className)}
      {...props}
    >
      <Primitive.ItemIndicator className="absolute right-2">
        <Check />
      </Primitive.ItemIndicator>
      <Primitive.ItemText>{children}</Primitive.ItemText>
    </Primitive.Item>
  );
}

function SelectScrollUpButton() {
  return (
    <Primitive.ScrollUpButton
      data-slot="select-scroll-up-button"
      className="flex justify-center bg-popover py-1"
    >
      <ChevronUp className="size-4" />
    </Primitive.ScrollUpButton>
  );
}

function SelectScrollDownButton() {
  return (
    <Primitive.ScrollDownButton
      data-slot="select-scroll-down-button"
      className="flex justify-center bg-popover py-1"
    >
      <ChevronDown className="size-4" />
    </Primitive.ScrollDownButton>
  );
}
