import type { ReactNode } from "react";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";
import type { ComposedKind } from "./drafts";
import type { Composer } from "./use-composer";

export function GenerateButton<K extends ComposedKind>({
  composer,
  className,
  children,
}: {
  composer: Composer<K>;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Button
      size="lg"
      busy={composer.form.busy}
      disabled={!composer.canGenerate}
      // A quick host answers between the two clicks of a double click.
      onClick={({ detail }) => detail < 2 && composer.generate()}
      className={cn(
        "w-full disabled:opacity-45 disabled:shadow-none disabled:grayscale aria-disabled:opacity-85",
        className,
      )}
    >
      {children}
    </Button>
  );
}

export function generateLabel(busy: boolean, projectId: string | undefined, forNewItem: string) {
  if (busy) return "Generating…";
  return projectId === undefined ? forNewItem : "Generate variation";
}
