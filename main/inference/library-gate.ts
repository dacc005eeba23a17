import { withLibraryWrite } from "../library/relocation-guard";
import { activeLibraryRootAbs, assertLibraryIsWritable } from "../library/storage-root";

let deferred: { recover: () => Promise<void>; running?: Promise<void> } | null = null;

/**
 * Await this before touching generated audio, and before taking its lock. It fails with the
 * library's own error while the drive is away. If the drive was away at start-up, the first caller
 * that finds it back sets off the recovery of its files, and everybody waits for that.
 */
export async function ensureLibraryIsReady(): Promise<void> {
  activeLibraryRootAbs();
  const due = deferred;
  if (!due) return;
  due.running ??= withLibraryWrite("generating", due.recover)
    .then(() => {
      deferred = null;
    })
    .finally(() => {
      due.running = undefined;
    });
  await due.running;
}

/** The same for whoever will write there. A drive may have turned read-only. */
export async function ensureLibraryIsWritable(): Promise<void> {
  await ensureLibraryIsReady();
  assertLibraryIsWritable();
}

export function deferLibraryRecovery(recover: () => Promise<void>) {
  deferred = { recover };
}

/** Waits for a recovery that has begun. One that hasn't is left to the next start. */
export async function dropDeferredLibraryRecovery() {
  const running = deferred?.running;
  deferred = null;
  await Promise.allSettled([running]);
}
