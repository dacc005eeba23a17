import { randomUUID } from "node:crypto";
import { lstatSync, renameSync } from "node:fs";
import { readdir, rename, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { cloudProviderForModel } from "../../../shared/cloud-generation";
import { logged } from "../../frame/diagnostics";
import { ServiceError } from "../../frame/service-error";
import { unlessAbsent } from "../../frame/storage-errors";
import { activeLibraryRootAbs, assertLibraryIsWritable } from "../../library/storage-root";
import { syncPathSync } from "../../storage/durable-files";
import { hasJobWithOutputPath } from "../jobs/job-store";
import { WAVEFORM_PEAKS_PARTIAL_MARKER } from "../peaks/waveform-peaks";
import { GENERATIONS_FOLDER } from "./generated-artifacts";

// Rows and files can't go in one step. So files are first renamed to tombstones, then the rows are
// deleted, and only then the tombstones. Whenever the application dies in between, the rows say at
// the next start which way to go.

interface TombstoneOptions {
  /** The log's scope for a tombstone that outlives its deletion. */
  scope: string;
  notRegularError: () => Error;
}

/** Takes one list of paths per generated output, the WAV first. Missing files are fine. */
export type MoveAside = (outputs: readonly (readonly string[])[]) => void;

/**
 * Runs a deletion: `work` moves the files aside, deletes the rows and commits. If it fails, the
 * files are put back. The caller holds the locks of the WAVs.
 */
export async function withTombstones<T>(
  { scope, notRegularError }: TombstoneOptions,
  work: (moveAside: MoveAside) => Promise<T>,
): Promise<T> {
  const moved: Move[] = [];
  let result: T;
  try {
    result = await work((outputs) => {
      const moves = planMoves(outputs, notRegularError);
      if (moves.length > 0) assertLibraryIsWritable();
      for (const move of moves) {
        renameSync(move.source, move.tombstone);
        moved.push(move);
      }
      // Otherwise a power cut could keep the commit and lose the renames: audio without an owner.
      for (const folder of new Set(moved.map(({ source }) => dirname(source))))
        syncPathSync(folder);
    });
  } catch (error) {
    for (const { source, tombstone } of moved.reverse()) {
      await logged("Restoring a file after a failed deletion", () => rename(tombstone, source));
    }
    throw error;
  }
  for (const { tombstone } of moved) await logged(scope, () => unlink(tombstone));
  return result;
}

/** Finishes or undoes the deletions that a crash interrupted, and removes what was half made. */
export async function reconcileGeneratedAudioDeletionTombstones() {
  const generations = join(activeLibraryRootAbs(), GENERATIONS_FOLDER);
  const entry = unlessAbsent(() => lstatSync(generations));
  if (!entry) return;
  if (entry.isSymbolicLink()) throw linkError(generations);

  const leftovers = await findLeftovers(generations, { tombstones: [], halfMade: [] });
  for (const path of leftovers.halfMade) {
    await logged("Removing a half-made file", () => unlink(path));
  }
  for (const path of leftovers.tombstones) {
    await logged("Reconciling a generated-audio deletion tombstone", () => settleTombstone(path));
  }
}

interface Move {
  source: string;
  tombstone: string;
}

const TOMBSTONE_MARKER = ".deleting-";

/** The job id, which of the job's files it was, and the token. */
const TOMBSTONE_NAME =
  /^(.*?)(\.wav|\.wav\.peaks\.dat|\.partial|\.received(?:\.partial)?)\.deleting-/;

function planMoves(outputs: Parameters<MoveAside>[0], notRegularError: () => Error): Move[] {
  return outputs.flatMap((sources) => {
    const token = randomUUID();
    return sources.flatMap((source) => {
      const entry = unlessAbsent(() => lstatSync(source));
      if (entry && !entry.isFile()) throw notRegularError();
      return entry ? [{ source, tombstone: source + TOMBSTONE_MARKER + token }] : [];
    });
  });
}

/** No link is ever entered, so every path found is a real one and needs no resolving. */
async function findLeftovers(folder: string, found: Record<"tombstones" | "halfMade", string[]>) {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isSymbolicLink()) throw linkError(path);
    if (entry.isDirectory()) await findLeftovers(path, found);
    if (!entry.isFile()) continue;
    if (TOMBSTONE_NAME.test(entry.name)) found.tombstones.push(path);
    else if (isHalfMade(path)) found.halfMade.push(path);
  }
  return found;
}

/** Left by a crash, or on a drive that went away. What comes from a cloud may be whole, and is paid. */
function isHalfMade(path: string) {
  const isAudio = path.endsWith(".partial") && !cloudProviderForModel(basename(dirname(path)));
  return isAudio || basename(path).includes(WAVEFORM_PEAKS_PARTIAL_MARKER);
}

async function settleTombstone(tombstone: string) {
  const [, jobId, ending] = TOMBSTONE_NAME.exec(basename(tombstone)) ?? [];
  const source = join(dirname(tombstone), `${jobId}${ending}`);
  const isOwned = await hasJobWithOutputPath(join(dirname(tombstone), `${jobId}.wav`));
  if (isOwned && !unlessAbsent(() => lstatSync(source))) await rename(tombstone, source);
  else await unlink(tombstone);
}

function linkError(path: string) {
  return new ServiceError(
    503,
    `Generated-audio recovery path traverses a symbolic link. Remove the link ${path} to continue.`,
    "storage_unavailable",
  );
}
