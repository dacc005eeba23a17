import { link, lstat, rename, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, resolve } from "node:path";
import type { FileExportResult } from "../../shared/exports";
import { hasErrorCode } from "../frame/error-codes";
import { isLibraryAvailable } from "../library/library-availability";
import { activeLibraryRootAbs } from "../library/storage-root";
import { isSameFile, pathContainsOnDisk } from "../storage/safe-paths";
import { AUDIO_WORDING, type ExportWording } from "./wording";

/** Asks the user for an absolute path. Null when the dialog was dismissed. */
export type ChooseDestination<Request> = (request: Request) => Promise<string | null>;

export interface ExportDestination {
  path: string;
  /** The dialog has asked about this very name, so a file that lies there may go. */
  mayReplace: boolean;
  /** The generated WAV that is being read, where there is just one. */
  sourcePath?: string;
  wording?: ExportWording;
}

export const CANCELLED = { status: "cancelled" } as const;

/** An open dialog must not hold up a quit or a cancel: from then on it counts as dismissed. */
export function dismissedOnAbort<Request>(
  choose: ChooseDestination<Request>,
  signal: AbortSignal,
): ChooseDestination<Request> {
  return (request) =>
    new Promise((answer, fail) => {
      const dismiss = () => answer(null);
      if (signal.aborted) return dismiss();
      signal.addEventListener("abort", dismiss);
      choose(request)
        .then(answer, fail)
        .finally(() => signal.removeEventListener("abort", dismiss));
    });
}

export function destinationWithExtension(chosenPath: string, extension: string): ExportDestination {
  const hasIt = chosenPath.toLowerCase().endsWith(`.${extension}`);
  return { path: hasIt ? chosenPath : `${chosenPath}.${extension}`, mayReplace: hasIt };
}

export function exportedTo({ path }: ExportDestination): FileExportResult {
  return { status: "exported", fileName: basename(path) };
}

export async function assertReplaceableDestination({
  path,
  mayReplace,
  sourcePath,
  wording = AUDIO_WORDING,
}: ExportDestination) {
  if (!isAbsolute(path)) throw new Error(wording.relativeDestination);
  if (sourcePath && resolve(path) === resolve(sourcePath)) {
    throw new Error(wording.destinationIsSource);
  }
  if (!(await stat(dirname(path))).isDirectory()) throw new Error(wording.badDestinationFolder);

  const existing = await entryAt(path);
  if (existing) {
    if (!existing.isFile()) throw new Error(wording.irregularDestination);
    const source = sourcePath && (await entryAt(sourcePath));
    if (source && isSameFile(existing, source)) throw new Error(wording.destinationIsSource);
    if (!mayReplace) throw new Error(NAME_IS_TAKEN);
  }
  assertOutsideLibrary(path);
}

/** Everything in there is some item's audio, or will be swept away as a leftover. */
export function assertOutsideLibrary(path: string) {
  // A drive that has gone since the audio was read is no reason to throw a finished export away.
  if (isLibraryAvailable() && pathContainsOnDisk(activeLibraryRootAbs(), path)) {
    throw new Error("Exports cannot be saved inside the library");
  }
}

/** Gives a finished file its name in one step. It may keep its old name too. */
export async function moveIntoPlace(stagedPath: string, { path, mayReplace }: ExportDestination) {
  if (mayReplace) return rename(stagedPath, path);
  try {
    // Unlike a rename, this fails on a file that has appeared since the last look.
    await link(stagedPath, path);
  } catch (error) {
    if (hasErrorCode(error, "EEXIST")) throw new Error(NAME_IS_TAKEN);
    // Memory cards and many network shares have no hard links. There the last look must do.
    await rename(stagedPath, path);
  }
}

const NAME_IS_TAKEN = "A file already has the chosen name with its extension added";

async function entryAt(path: string) {
  try {
    return await lstat(path, { bigint: true });
  } catch (error) {
    if (hasErrorCode(error, "ENOENT")) return null;
    throw error;
  }
}
