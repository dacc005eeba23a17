import { useState } from "react";
import { createPortal } from "react-dom";

/**
 * Mounts with what a click has opened, and takes the second click of hasty hands: that isn't meant for
 * the answer that came up under the mouse. What lies a little further away can be clicked at once.
 */
export function SecondClickGuard() {
  const [place] = useState(() => ({ ...lastClick }));
  const [taken, setTaken] = useState(0);
  return createPortal(
    <div
      // Its time begins anew, or a third click would get through.
      key={taken}
      onClick={() => setTaken(taken + 1)}
      aria-hidden
      style={place}
      onMouseDown={(event) => event.preventDefault()}
      className="no-drag -translate-1/2 pointer-events-auto fixed z-60 size-6 animate-leave"
    />,
    document.body,
  );
}

const lastClick = { left: 0, top: 0 };
window.addEventListener(
  "pointerup",
  ({ clientX, clientY }) => Object.assign(lastClick, { left: clientX, top: clientY }),
  { capture: true },
);
