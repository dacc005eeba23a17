import { deferred } from "../../frame/waiting";

/** Per WAV path, the end of the last work in line. It never rejects. */
const lastInLine = new Map<string, Promise<void>>();

/**
 * Runs `work` while nobody else reads, publishes or removes this WAV or the files beside it.
 * Not re-entrant. Take it before a database transaction opens: an export may hold it for minutes.
 */
export function withGeneratedArtifactLock<T>(audioPath: string, work: () => T | Promise<T>) {
  return withGeneratedArtifactLocks([audioPath], work);
}

/** Joins the lines of all paths in one step, so two holders can never wait for each other. */
export async function withGeneratedArtifactLocks<T>(
  audioPaths: readonly string[],
  work: () => T | Promise<T>,
): Promise<T> {
  const ahead = audioPaths.flatMap((path) => lastInLine.get(path) ?? []);
  const { promise: released, resolve: release } = deferred();
  for (const path of audioPaths) lastInLine.set(path, released);
  try {
    await Promise.all(ahead);
    return await work();
  } finally {
    for (const path of audioPaths) {
      if (lastInLine.get(path) === released) lastInLine.delete(path);
    }
    release();
  }
}
