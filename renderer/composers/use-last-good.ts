import { useEffect, useState } from "react";
import { NoAnswerError } from "../api/api-client";
import { poll } from "../api/polling";
import { useLoaded } from "../api/use-loaded";

const RETRY_MS = 2000;

/**
 * What `load` answers. After a failure the last good answer stands, and a host that is silent is
 * asked again until it speaks. An answer with a failure of its own is good as far as it goes. `load`
 * must keep its identity between renders.
 */
export function useLastGood<Value extends { failure?: unknown }>(load: () => Promise<Value>) {
  const { state, reload } = useLoaded(load);
  const { failure } = state.status === "ready" ? state.value : { failure: null, ...state };
  const unanswered = failure instanceof NoAnswerError;
  useEffect(() => {
    // Reloads only once the host is back, so that the form doesn't blink at every try.
    if (unanswered) return poll(() => load().then(reload, () => {}), { everyMs: RETRY_MS });
  }, [unanswered, load, reload]);

  const [value, setValue] = useState<Value>();
  if (state.status === "ready" && state.value !== value) setValue(state.value);
  return { value, status: failure ? "failed" : state.status, failure, unanswered, reload };
}
