import { lstatSync, readdirSync } from "node:fs";
import { sep } from "node:path";
import { reportDiagnosticError } from "../frame/diagnostics";
import { isConfirmedAbsence } from "../frame/storage-errors";
import { TimeSlices } from "./time-slices";

interface StoredBytes {
  /** A file with several names counts once. */
  storedBytes: number;
  /** Every entry could be counted. */
  exact: boolean;
}

const walksByRoot = new Map<string, Promise<StoredBytes>>();

/** Never fails. Who asks while the same root is being walked shares that walk. */
export function measureStoredBytes(root: string, label: string): Promise<StoredBytes> {
  let walk = walksByRoot.get(root);
  if (!walk) {
    walk = walkTree(root, label).finally(() => walksByRoot.delete(root));
    walksByRoot.set(root, walk);
  }
  return walk;
}

async function walkTree(root: string, label: string): Promise<StoredBytes> {
  const total = { storedBytes: 0, exact: true };
  const linkedFiles = new Set<string>();
  const folders = [root];
  const slices = new TimeSlices();

  function namesIn(folder: string) {
    try {
      return readdirSync(folder);
    } catch (error) {
      if (!isConfirmedAbsence(error)) total.exact = false;
      return [];
    }
  }

  function count(path: string) {
    const stats = lstatSync(path);
    if (stats.isDirectory()) {
      folders.push(path);
    } else if (!stats.isFile()) {
      total.exact = false;
    } else if (stats.nlink <= 1 || isFirstName(`${stats.dev}:${stats.ino}`)) {
      total.storedBytes += stats.size;
    }
  }

  const isFirstName = (identity: string) => !linkedFiles.has(identity) && linkedFiles.add(identity);

  for (const folder of folders) {
    for (const name of namesIn(folder)) {
      if (slices.isOver()) await slices.next();
      try {
        count(folder + sep + name);
      } catch (error) {
        total.exact = false;
        if (!isConfirmedAbsence(error)) reportDiagnosticError(label, error);
      }
    }
  }
  return total;
}
