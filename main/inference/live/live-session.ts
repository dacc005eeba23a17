// This version starts no live session, so there is none to turn away or to stop.

/** Refuses new live sessions of every instrument. */
export function beginLiveInferenceClose(): void {}

/** Ends the live helper and releases its lease. */
export async function emergencyStopLiveInference(): Promise<void> {}
