import { CircleAlert, RefreshCw } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { PageContent, PageScrollArea } from "../../page-kit/page-wrappers";
import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { IconTile } from "../../ui/icon-tile";
import { Spinner } from "../../ui/spinner";

export function ProjectsFrame({ children }: { children: ReactNode }) {
  return (
    <PageScrollArea className={THEME_AREA_CLASSES.projects}>
      <PageContent className="gap-8">{children}</PageContent>
    </PageScrollArea>
  );
}

/** Stands where cards would be. */
export function DashedBox({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      className={cn(
        "flex min-h-59 flex-col items-center justify-center gap-4 rounded-card border border-foreground/20 border-dashed p-8 text-center",
        className,
      )}
      {...props}
    />
  );
}

export function Loading({ children, className }: { children: string; className?: string }) {
  return (
    <DashedBox
      role="status"
      className={cn("animate-late flex-row gap-2 text-muted-foreground", className)}
    >
      <Spinner />
      {children}
    </DashedBox>
  );
}

export function LoadFailure({ message, onRetry }: { message: string; onRetry(): void }) {
  return (
    <DashedBox className="surface border-border border-solid">
      <IconTile className="size-11 rounded-pill text-error">
        <CircleAlert />
      </IconTile>
      <p role="alert">{message}</p>
      <Button variant="outline" onClick={onRetry}>
        <RefreshCw />
        Retry
      </Button>
    </DashedBox>
  );
}
