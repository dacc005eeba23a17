import type { ReactNode } from "react";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";

/** The foot of every composer. */
export interface GenerateAction {
  label: string;
  busy: boolean;
  canGenerate: boolean;
  generate(): unknown;
  statusMessage: string | null;
}

export function GenerateButton({
  action,
  className,
  children,
}: {
  action: GenerateAction;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Button
      size="lg"
      busy={action.busy}
      disabled={!action.canGenerate}
      // A quick host answers between the two clicks of a double click.
      onClick={({ detail }) => detail < 2 && action.generate()}
      className={cn("w-full aria-disabled:opacity-85", className)}
    >
      {children}
    </Button>
  );
}

export function generateLabel(busy: boolean, projectId: string | undefined, forNewItem: string) {
  if (busy) return "Generating…";
  return projectId === undefined ? forNewItem : "Generate variation";
}
