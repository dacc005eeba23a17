import { reportDiagnosticError } from "../frame/diagnostics";
import {
  activeLibraryRootAbs,
  assertLibraryIsWritable,
  LibraryStorageUnavailableError,
} from "./storage-root";

export const LOOK_AGAIN_MS = 2000;

type Listener = () => void | Promise<void>;

const listeners = new Set<Listener>();
/** Runs only while the library is away, and never keeps the process alive. */
let watch: NodeJS.Timeout | undefined;

/**
 * Looks whether the library's drive can be reached right now. After a no, it is looked for every
 * few seconds, and the subscribers hear of its return.
 */
export function isLibraryAvailable(): boolean {
  const available = passes(activeLibraryRootAbs);
  if (!available) {
    watch ??= setInterval(isLibraryAvailable, LOOK_AGAIN_MS).unref();
  } else if (watch) {
    stopWatch();
    for (const listener of listeners) tell(listener);
  }
  return available;
}

/** Whether new audio can be stored right now. */
export function isLibraryWritable(): boolean {
  return isLibraryAvailable() && passes(assertLibraryIsWritable);
}

/** The listener hears once of each return of the library. Answers the way to unsubscribe. */
export function onLibraryAvailable(listener: Listener): () => void {
  listeners.add(listener);
  isLibraryAvailable();
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) stopWatch();
  };
}

function passes(look: () => unknown) {
  try {
    look();
    return true;
  } catch (error) {
    // Other trouble isn't healed by waiting. Whoever uses the library meets and reports it.
    return !(error instanceof LibraryStorageUnavailableError);
  }
}

/** Never from inside the call that noticed the return: its caller may be the listener's owner. */
function tell(listener: Listener) {
  Promise.resolve()
    .then(() => (listeners.has(listener) ? listener() : undefined))
    .catch((error) => reportDiagnosticError("Resuming work on the returned library", error));
}

function stopWatch() {
  clearInterval(watch);
  watch = undefined;
}
