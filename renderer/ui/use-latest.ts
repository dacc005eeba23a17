import { useLayoutEffect, useRef } from "react";

/** For work that outlasts the render which began it, and must go on with what holds by then. */
export function useLatest<Value>(value: Value) {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
