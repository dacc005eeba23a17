import { useEffect, useMemo, useState, useSyncExternalStore } from "react";
import type { LiveSession } from "../../../shared/instruments/live-session";
import { reuseIfDeepEqual } from "../../api/structural-reuse";
import { type PageEnvironment, windowEnvironment } from "./instrument";

/** A session as the views see it. They read what changes with every poll from here, not from React. */
export interface LiveSource {
  readonly live: LiveSession | null;
  subscribe(listener: () => void): () => void;
}

interface Controller<State> {
  readonly session: LiveSource & { mount(): () => void; lookForModel(): Promise<void> };
  describe(): State;
}

/** Gives a controller the life of a page. The page renders only when its description changes. */
export function useController<State, Actions extends Controller<State>>(
  Kind: new (environment: PageEnvironment) => Actions & Controller<State>,
): { state: State; actions: Actions } {
  const [controller] = useState(() => new Kind(windowEnvironment()));
  useEffect(() => controller.session.mount(), [controller]);

  // Whoever comes back to the window may have installed a model meanwhile.
  useEffect(() => {
    const look = () => controller.session.lookForModel();
    window.addEventListener("focus", look);
    return () => window.removeEventListener("focus", look);
  }, [controller]);

  const getSnapshot = useMemo(() => {
    let snapshot = controller.describe();
    return () => {
      snapshot = reuseIfDeepEqual(snapshot, controller.describe());
      return snapshot;
    };
  }, [controller]);
  const state = useSyncExternalStore(controller.session.subscribe, getSnapshot);
  return { state, actions: controller };
}
