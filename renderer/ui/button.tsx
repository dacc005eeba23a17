import { cva, type VariantProps } from "class-variance-authority";
import { Slot } from "radix-ui";
import type { ComponentProps, MouseEvent } from "react";
import { cn } from "./class-names";
import { Spinner } from "./spinner";

const variants = cva(
  "control-text inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-control border border-transparent font-medium text-[0.8125rem] transition-[color,background-color,border-color,opacity,filter] disabled:pointer-events-none disabled:opacity-50 aria-disabled:opacity-60 [&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
  {
    variants: {
      variant: {
        default:
          "border-(color:--standard-primary-border) bg-primary font-semibold text-primary-foreground shadow-raised [--theme-control-accent:var(--primary-content)] hover:bg-(color:--standard-primary-hover) hover:brightness-(--control-primary-hover-brightness)",
        outline: "border-input hover:bg-wash aria-expanded:bg-wash",
        secondary: "bg-wash text-secondary-foreground hover:bg-foreground/10",
        ghost: "hover:bg-wash aria-expanded:bg-wash",
        destructive:
          "bg-destructive font-semibold text-destructive-foreground hover:bg-(color:--destructive-hover)",
        /** Beside a main button: it loses something, and must not be the one that draws the eye. */
        discard: "border-destructive/50 text-foreground hover:bg-destructive/12",
        link: "text-link",
      },
      size: {
        default: "h-8 px-3",
        xs: "h-6 gap-1 px-2 text-xs [&_svg:not([class*='size-'])]:size-3",
        sm: "h-7 px-2.5 text-xs [&_svg:not([class*='size-'])]:size-3.5",
        lg: "h-10 gap-2 px-5 text-sm",
        icon: "size-8",
        "icon-sm": "size-7",
      },
    },
    compoundVariants: [{ variant: "link", className: "h-auto rounded-xs px-0" }],
    defaultVariants: { variant: "default", size: "default" },
  },
);

/** The look of a button, for a plain anchor. */
export function buttonVariants(look?: VariantProps<typeof variants>) {
  return cn(variants(look));
}

export interface ButtonProps extends ComponentProps<"button">, VariantProps<typeof variants> {
  asChild?: boolean;
  /** Shows a spinner and ignores clicks. Unlike a disabled button, a busy one keeps the focus. */
  busy?: boolean;
}

export function Button({
  variant,
  size,
  asChild,
  busy,
  className,
  children,
  ...props
}: ButtonProps) {
  const Root = asChild ? Slot.Root : "button";
  return (
    <Root
      data-slot="button"
      type={asChild ? undefined : "button"}
      className={cn(variants({ variant, size }), className)}
      {...props}
      {...(busy && { "aria-disabled": true, disabled: false, onClick: ignoreClick })}
    >
      {busy && <Spinner className="size-3.5" />}
      <Slot.Slottable>{children}</Slot.Slottable>
    </Root>
  );
}

function ignoreClick(event: MouseEvent) {
  event.preventDefault();
}
