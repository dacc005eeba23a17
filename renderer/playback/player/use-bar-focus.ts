import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from "react";

/** Keeps the keyboard's place while the bar's controls come and go. */
export function useBarFocus(barRef: RefObject<HTMLElement | null>, session: number) {
  const cameFrom = useRef<HTMLElement | null>(null);
  const focused = useRef<Element | null>(null);

  // A new session replaces the card, and may disable a queue button.
  useLayoutEffect(() => {
    const control = focused.current;
    if (!control || (control.isConnected && !control.matches(":disabled"))) return;
    barRef.current?.querySelector<HTMLElement>("[data-slot=waveform-card] button")?.focus();
  }, [barRef, session]);

  return {
    onFocus({ target, currentTarget, relatedTarget }: FocusEvent) {
      focused.current = target;
      if (relatedTarget instanceof HTMLElement && !currentTarget.contains(relatedTarget)) {
        cameFrom.current = relatedTarget;
      }
    },
    onBlur({ target }: FocusEvent) {
      // A control stays the active one while the user is in another window.
      if (target !== document.activeElement) focused.current = null;
    },
    /** Call it before the bar closes. */
    handFocusBack() {
      const page = document.querySelector<HTMLElement>("[data-slot=page-scroll-area]");
      (cameFrom.current?.isConnected ? cameFrom.current : page)?.focus({ preventScroll: true });
    },
  };
}
