import { reportDiagnosticError } from "../../frame/diagnostics";
import { LibraryStorageUnavailableError } from "../../library/storage-root";
import type { Engine } from "../engine";

/**
 * The free bytes when they are too few to generate, else null. A reading that fails stops nothing,
 * unless it fails because the drive is away.
 */
export function criticalFreeBytes(engine: Engine, before: "queueing" | "dispatching") {
  try {
    const { tier, freeBytes } = engine.diskSpace();
    return tier === "critical" ? freeBytes : null;
  } catch (error) {
    if (error instanceof LibraryStorageUnavailableError) throw error;
    reportDiagnosticError(`Free disk check before ${before} inference`, error);
    return null;
  }
}
