import { Switch as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { cn } from "./class-names";

/**
 * A disabled switch keeps the focus, and dims only after a moment: most are disabled just for the
 * instant in which their own change is saved. Colour it with `data-[state=checked]:bg-…`.
 */
export function Switch({
  disabled,
  onCheckedChange,
  className,
  ...props
}: ComponentProps<typeof Primitive.Root> & { checked: boolean }) {
  return (
    <Primitive.Root
      data-slot="switch"
      aria-disabled={disabled || undefined}
      onCheckedChange={disabled ? undefined : onCheckedChange}
      className={cn(
        "inline-flex h-5.5 w-9.5 shrink-0 items-center rounded-pill bg-foreground/15 p-0.75 ring-(length:--role-outline-width) ring-border ring-inset transition-colors aria-disabled:animate-dim data-[state=checked]:bg-(color:--settings-switch-background)",
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="size-4 rounded-pill bg-[color:var(--primary-content,white)] shadow-xs transition-transform data-[state=checked]:translate-x-4 dark:data-[state=unchecked]:bg-foreground" />
    </Primitive.Root>
  );
}
