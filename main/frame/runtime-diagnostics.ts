export interface RuntimeDiagnostics {
  stop(): Promise<void>;
}

/** This version doesn't yet watch its processes and the system log, so there is no handle. */
export function startRuntimeDiagnostics(): RuntimeDiagnostics | null {
  return null;
}
