import { useState } from "react";

// What dialogs, alert dialogs and sheets have in common.

export const OVERLAY_CLASSES =
  "no-drag fixed inset-0 z-50 bg-black/20 backdrop-blur-xs data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in";

export const PANEL_CLASSES =
  "no-drag fixed top-1/2 left-1/2 z-50 grid max-h-[calc(100dvh-2rem)] w-[calc(100vw-2rem)] max-w-md -translate-1/2 grid-cols-[minmax(0,1fr)] gap-5 overflow-y-auto rounded-panel border border-input bg-(color:--dialog-background) p-6 text-(color:--dialog-foreground) shadow-floating outline-none data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in";

export const HEADER_CLASSES = "flex flex-col gap-2 text-left";
export const FOOTER_CLASSES = "flex flex-wrap items-center justify-end gap-2";
export const TITLE_CLASSES = "font-semibold text-lg tracking-[-0.01em]";
export const DESCRIPTION_CLASSES =
  "wrap-anywhere text-pretty text-muted-foreground text-sm leading-relaxed";

/**
 * The primitive gives the focus back only to a trigger of its own, and many dialogs have none.
 * Call this in a component that mounts with the content; it returns the `onCloseAutoFocus`.
 */
export function useReturnFocus(onCloseAutoFocus?: (event: Event) => void) {
  const [[opener, ...around]] = useState(focusedPath);
  return (event: Event) => {
    onCloseAutoFocus?.(event);
    if (event.defaultPrevented) return;
    // What the dialog did may have removed its opener. Then the nearest control takes its place.
    const target = opener?.isConnected ? opener : around.map(firstControlIn).find(Boolean);
    if (!target) return;
    event.preventDefault();
    target.focus({ preventScroll: true });
  };
}

/** The focused control, then the elements around it from the inside out. */
function focusedPath() {
  const focused = document.activeElement;
  // A menu item is gone when the dialog closes, but the button that opened its menu is not.
  const menuButtonId = focused?.closest("[role=menu]")?.getAttribute("aria-labelledby");
  let element = menuButtonId ? document.getElementById(menuButtonId) : focused;

  const path: HTMLElement[] = [];
  for (
    ;
    element instanceof HTMLElement && element !== document.body;
    element = element.parentElement
  ) {
    path.push(element);
  }
  return path;
}

function firstControlIn(element: HTMLElement) {
  if (!element.isConnected) return null;
  return element.querySelector<HTMLElement>("a[href], :is(button, input, textarea):not(:disabled)");
}
