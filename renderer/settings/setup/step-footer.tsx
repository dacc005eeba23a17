import type { ReactNode } from "react";
import { Button, type ButtonProps } from "../../ui/button";
import { SecondClickGuard } from "../../ui/second-click-guard";

/** A step's buttons: in the same place at every step, and in sight in a low window. */
export function StepFooter({ children }: { children: ReactNode }) {
  return (
    <div className="sticky bottom-0 -mx-2 -mb-3 mt-auto flex flex-wrap items-end justify-between gap-x-6 gap-y-2 bg-background px-2 py-3">
      {children}
      {/* The button that leads on from here has come to where the last one was. */}
      <SecondClickGuard />
    </div>
  );
}

/** The way on. Two themes paint the plain main button like the page, and so like "Back". */
export function StepButton(props: ButtonProps) {
  return (
    <Button
      size="lg"
      className="border-foreground bg-foreground text-background hover:bg-foreground/85"
      {...props}
    />
  );
}
