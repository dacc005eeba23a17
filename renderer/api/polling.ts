import { useCallback, useRef, useState } from "react";
import { reuseIfDeepEqual } from "./structural-reuse";

/**
 * Asks again and again, and waits between the end of one round and the start of the next, so that
 * rounds never overlap. `ask` handles its own failures. Returns the function that stops it.
 */
export function poll(
  ask: () => Promise<unknown>,
  { everyMs, atOnce = false }: { everyMs: number | (() => number); atOnce?: boolean },
) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopped = false;

  const round = () => void ask().finally(wait);
  function wait() {
    if (!stopped) timer = setTimeout(round, typeof everyMs === "number" ? everyMs : everyMs());
  }

  if (atOnce) round();
  else wait();
  return () => {
    stopped = true;
    clearTimeout(timer);
  };
}

/**
 * State for an answer that is asked for repeatedly: one that says nothing new renders nothing.
 * The third member holds the newest value, for callbacks that outlive a render.
 */
export function useAnswer<Answer>(initial: Answer) {
  const [answer, setAnswer] = useState(initial);
  const latest = useRef(answer);
  const accept = useCallback((next: Answer) => {
    if (reuseIfDeepEqual(latest.current, next) === latest.current) return;
    latest.current = next;
    setAnswer(next);
  }, []);
  return [answer, accept, latest] as const;
}
