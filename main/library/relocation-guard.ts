import { ServiceError } from "../frame/service-error";

// A move takes the reservation before it looks at the count, and a writer is refused once it is
// taken. So neither ever waits for the other, and the two never overlap.
let relocationActive = false;
let writerCount = 0;

export class LibraryRelocatingError extends ServiceError {
  override name = "LibraryRelocatingError";

  /** `action` ends the sentence: "deleting generations", "generating". */
  constructor(action: string) {
    super(503, `Wait for the library move to finish before ${action}.`, "library_relocating");
  }
}

/** Counts a library file operation while it runs, or refuses it while the library moves. */
export async function withLibraryWrite<Result>(
  action: string,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  if (!beginLibraryWrite()) throw new LibraryRelocatingError(action);
  try {
    return await work();
  } finally {
    endLibraryWrite();
  }
}

/** For work that outlives its caller; otherwise use `withLibraryWrite`. False means refused. */
export function beginLibraryWrite(): boolean {
  if (relocationActive) return false;
  writerCount += 1;
  return true;
}

export function endLibraryWrite() {
  if (writerCount > 0) writerCount -= 1;
}

export function hasActiveLibraryWriters() {
  return writerCount > 0;
}

/** False when another move holds the library. */
export function reserveLibraryRelocation(): boolean {
  if (relocationActive) return false;
  relocationActive = true;
  return true;
}

export function releaseLibraryRelocation() {
  relocationActive = false;
}

export function isLibraryRelocationActive() {
  return relocationActive;
}
