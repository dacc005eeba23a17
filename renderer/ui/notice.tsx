import { CircleAlert, Info, TriangleAlert } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { cn } from "./class-names";

const TONES = {
  error: { Icon: CircleAlert, role: "alert", mark: "text-error", tint: "bg-error/8" },
  warning: { Icon: TriangleAlert, role: "status", mark: "text-warning", tint: "bg-warning/10" },
  info: { Icon: Info, role: "status", mark: "text-muted-foreground", tint: "bg-wash" },
};

interface NoticeProps extends ComponentProps<"div"> {
  tone?: keyof typeof TONES;
  /** A button that leads out of the trouble. */
  action?: ReactNode;
}

/** Only the mark is coloured: red or amber words can't be read on every theme's page. */
export function Notice({ tone = "error", action, className, children, ...props }: NoticeProps) {
  const { Icon, role, mark, tint } = TONES[tone];
  return (
    <div
      data-slot="notice"
      role={role}
      className={cn(
        "flex flex-wrap items-center gap-x-4 gap-y-2 rounded-lg px-3 py-2.5 text-[0.8125rem]/5 text-foreground [--input:color-mix(in_oklab,var(--foreground)_22%,transparent)]",
        tint,
        className,
      )}
      {...props}
    >
      <div className="flex min-w-0 flex-1 basis-56 gap-2.5">
        <Icon className={cn("mt-0.5 size-4 shrink-0", mark)} />
        {/* A very long text scrolls, or it would push the form that it is about out of sight. */}
        <div className="wrap-anywhere -m-1 max-h-42 min-w-0 overflow-y-auto p-1">{children}</div>
      </div>
      {action}
    </div>
  );
}
