import type { ReactNode } from "react";

/** A step's buttons: in the same place at every step, and in sight in a low window. */
export function StepFooter({ children }: { children: ReactNode }) {
  return (
    <div className="sticky bottom-0 -mx-2 -mb-3 mt-auto flex flex-wrap items-end justify-between gap-x-6 gap-y-2 bg-background px-2 py-3">
      {children}
    </div>
  );
}
