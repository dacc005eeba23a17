import { useState } from "react";

/**
 * The primitive gives the focus back only to a trigger of its own, and many dialogs have none.
 * Call this in a component that mounts with the content; it returns the `onCloseAutoFocus`.
 */
export function useReturnFocus(onCloseAutoFocus?: (event: Event) => void) {
  const [[opener, ...around]] = useState(focusedPath);
  return (event: Event) => {
    onCloseAutoFocus?.(event);
    if (event.defaultPrevented) return;
    // The dialog may have led to another page, which has placed the focus by now.
    if (document.activeElement !== document.body) return event.preventDefault();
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
  const control = element.querySelector<HTMLElement>(
    "a[href], :is(button, input, textarea):not(:disabled)",
  );
  // A page that is still loading has none. The focus waits in its frame, not in the sidebar.
  return control ?? (element.matches("main[tabindex]") ? element : null);
}
