import type { ReactNode } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { KIND_THEME_AREA_CLASSES } from "../theme/area-classes";
import { cn } from "../ui/class-names";

interface EditorFrameProps {
  kind: GeneratedAudioProjectKind;
  header: ReactNode;
  /** Stays in view while the children scroll. */
  stage?: ReactNode;
  children: ReactNode;
  busy?: boolean;
  asideLabel: string;
  aside: ReactNode;
}

/**
 * An item on the left and its composer on the right, each scrolling by itself. In a window too
 * narrow for both, the composer follows the item and the page scrolls as one.
 */
export function EditorFrame(props: EditorFrameProps) {
  const { kind, header, stage, children, busy, asideLabel, aside } = props;
  return (
    <div
      className={cn(
        "relative mx-auto flex min-h-0 w-full max-w-[1500px] flex-1 gap-4 pr-4 pb-3 pl-6 max-md:flex-col max-md:overflow-y-auto",
        KIND_THEME_AREA_CLASSES[kind],
      )}
    >
      <div className="flex min-w-0 flex-col gap-4 md:flex-1">
        <header className="flex min-h-15 items-center gap-3 py-1">{header}</header>
        {stage && <div className="mb-1">{stage}</div>}
        <div
          aria-busy={busy}
          className="-mx-1 flex min-h-0 flex-1 scroll-py-4 flex-col gap-4 px-1 md:overflow-y-auto"
        >
          {children}
        </div>
      </div>
      <aside
        aria-label={asideLabel}
        className="flex shrink-0 flex-col overflow-clip rounded-card border md:w-84 xl:w-96"
      >
        {aside}
      </aside>
    </div>
  );
}

/** A title, what can be done with it, and a line under both. */
export function EditorHeading({
  title,
  action,
  children,
}: {
  title: string;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <div className="min-w-0">
      <div className="flex items-center gap-1.5">
        <h1 title={title} className="page-title truncate text-2xl/8">
          {title}
        </h1>
        {action}
      </div>
      <p className="help-text truncate">{children}</p>
    </div>
  );
}
