import { lstat } from "node:fs/promises";
import { getPglite } from "./database";

/**
 * Whether a file that no row names may come from a backup, of which this database knows nothing: it
 * lay there before the database was made, or there is no row at all.
 */
export async function mayComeFromBackup(path: string, storedIds: Set<string>) {
  if (storedIds.size === 0) return true;
  const { rows } = await getPglite().query<{ madeAt: Date }>(
    'SELECT min(applied_at) AS "madeAt" FROM _migrations',
  );
  // A copy may keep every other date of its original.
  const { ctime } = await lstat(path);
  return rows.some(({ madeAt }) => ctime < madeAt);
}
