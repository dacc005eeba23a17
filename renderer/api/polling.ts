import { useCallback, useEffect, useRef, useState } from "react";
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

interface PollingOptions {
  /** The pause between two rounds. */
  everyMs: number;
  /** Words a failure. */
  describeFailure(error: unknown): string;
  /** Asks nothing meanwhile, and at once afterwards. */
  paused?: boolean;
}

/**
 * An answer that is kept fresh. Only the newest question counts: `refresh`, `accept` and another
 * `ask` call off the one that is under way. A failure keeps the last answer, and the next answer
 * clears the failure. `ask` must keep its identity between renders.
 */
export function usePolledAnswer<Answer>(
  ask: (signal: AbortSignal) => Promise<Answer>,
  { everyMs, describeFailure, paused = false }: PollingOptions,
) {
  const [state, setState, latest] = useAnswer({
    answer: null as Answer | null,
    error: null as string | null,
  });
  const question = useRef<AbortController | null>(null);
  const describe = useRef(describeFailure);
  describe.current = describeFailure;

  const callOff = useCallback(() => {
    question.current?.abort();
    question.current = null;
  }, []);

  /** For an answer that came by another way, such as the reply to a change. */
  const accept = useCallback(
    (answer: Answer) => {
      callOff();
      setState({ answer: reuseIfDeepEqual(latest.current.answer, answer), error: null });
    },
    [callOff, setState, latest],
  );

  const refresh = useCallback(async () => {
    callOff();
    const own = new AbortController();
    question.current = own;
    try {
      const answer = await ask(own.signal);
      if (question.current !== own) return;
      question.current = null;
      accept(answer);
    } catch (error) {
      if (question.current !== own) return;
      question.current = null;
      setState({ answer: latest.current.answer, error: describe.current(error) });
    }
  }, [ask, accept, callOff, setState, latest]);

  useEffect(() => {
    if (!paused) void refresh();
    return callOff;
  }, [paused, refresh, callOff]);

  useEffect(() => {
    if (paused) return;
    return poll(async () => question.current ?? refresh(), { everyMs });
  }, [paused, everyMs, refresh]);

  return { ...state, refresh, accept };
}
