import type { MouseEvent } from "react";

/** Leaves Space to the player. A button that was pressed by keyboard keeps the focus. */
export function blurAfterPointerClick({ detail, currentTarget }: MouseEvent<HTMLElement>) {
  if (detail > 0) currentTarget.blur();
}
