/** The browser would turn a focused number field with the wheel. Without the focus, the page scrolls. */
export function keepWheelFromNumberFields() {
  const letGo = ({ target }: WheelEvent) => {
    if (target instanceof HTMLInputElement && target.type === "number") target.blur();
  };
  window.addEventListener("wheel", letGo, { capture: true, passive: true });
}
