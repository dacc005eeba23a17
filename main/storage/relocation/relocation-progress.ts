/*
 * Turns the byte counts of a running phase into progress reports: one at its start, then at most
 * one per interval, except that reaching the total is reported at once.
 */
import type { StorageRelocationPhase } from "../../../shared/storage-location";
import type { StorageProgressListener } from "./storage-descriptor";

const REPORT_EVERY_MS = 100;

/** Reports the start of a phase, and answers the counter for the bytes done in it. */
export type BeginPhase = (
  phase: StorageRelocationPhase,
  totalBytes?: number,
) => (bytes: number) => void;

export function createPhaseReporter(
  report: StorageProgressListener = () => {},
  now = () => performance.now(),
): BeginPhase {
  return (phase, totalBytes = 0) => {
    let completedBytes = 0;
    // Lets the first count through, since the opening report doesn't start the interval.
    let reportedAt = Number.NEGATIVE_INFINITY;
    report({ phase, completedBytes, totalBytes });

    return (bytes) => {
      completedBytes += bytes;
      if (completedBytes !== totalBytes && now() - reportedAt < REPORT_EVERY_MS) return;
      reportedAt = now();
      report({ phase, completedBytes, totalBytes });
    };
  };
}
