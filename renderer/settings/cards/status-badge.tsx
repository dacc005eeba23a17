import type { ComponentProps } from "react";
import { Badge } from "../../ui/badge";
import { cn } from "../../ui/class-names";

export function StatusBadge({
  on,
  children,
  ...props
}: ComponentProps<typeof Badge> & { on: boolean }) {
  return (
    <Badge {...props}>
      <span
        className={cn("size-1.5 shrink-0 rounded-pill", on ? "bg-success" : "bg-foreground/30")}
      />
      <span className="truncate">{children}</span>
    </Badge>
  );
}
