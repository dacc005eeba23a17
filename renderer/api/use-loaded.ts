import { useCallback, useEffect, useRef, useState } from "react";

type Loaded<Value> =
  | { status: "loading" }
  | { status: "failed"; failure: unknown }
  | { status: "ready"; value: Value };

/**
 * What `load` answers, asked for once and again whenever `load` changes or `reload` is called.
 * Only the newest load counts. `load` must keep its identity between renders.
 */
export function useLoaded<Value>(load: () => Promise<Value>) {
  const [state, setState] = useState<Loaded<Value>>({ status: "loading" });
  const newest = useRef(0);

  const reload = useCallback(() => {
    const own = ++newest.current;
    const settle = (outcome: Loaded<Value>) => own === newest.current && setState(outcome);
    setState({ status: "loading" });
    load().then(
      (value) => settle({ status: "ready", value }),
      (failure) => settle({ status: "failed", failure }),
    );
  }, [load]);

  useEffect(() => {
    reload();
    return () => void newest.current++;
  }, [reload]);

  /** Follows a change that the host has confirmed. */
  const update = useCallback((change: (value: Value) => Value) => {
    setState((held) => (held.status === "ready" ? { ...held, value: change(held.value) } : held));
  }, []);

  return { state, reload, update };
}
