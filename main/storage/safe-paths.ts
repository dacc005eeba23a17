import {
  type BigIntStats,
  existsSync,
  lstatSync,
  mkdirSync,
  realpathSync,
  statSync,
} from "node:fs";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { isolatedDataHome, tolmiraHome } from "../frame/data-home";
import { hasErrorCode } from "../frame/error-codes";
import { unlessAbsent } from "../frame/storage-errors";

/** Paths are compared as text, and only the native call answers the letter case on disk. */
export const realPath = (path: string) => realpathSync.native(path);

/**
 * The real path of a target inside a boundary, both relative to the data home. Creates the
 * boundary. Work on the answer, never on the input.
 */
export function safePathInside(boundaryRel: string, targetRel: string): string {
  const boundary = boundaryUnderHome(boundaryRel);
  mkdirSync(boundary, { recursive: true });
  const target = resolve(realPath(tolmiraHome()), targetRel);
  return resolveInside(realPath(boundary), target, boundaryRel);
}

/**
 * What `safePathInside` would answer for the boundary itself, without creating it. Like that, it
 * fails with the file system's own error at a link that leads nowhere.
 */
export function realBoundaryPath(boundaryRel: string): string {
  const boundary = boundaryUnderHome(boundaryRel);
  const present = pathAndAncestors(boundary).find((path) => unlessAbsent(() => lstatSync(path)));
  return present ? join(realPath(present), relative(present, boundary)) : boundary;
}

/** The real path of a target inside an existing boundary. Work on the answer, never on the input. */
export function safeAbsolutePathInside(boundaryAbs: string, targetAbs: string): string {
  if (!isAbsolute(boundaryAbs) || !isAbsolute(targetAbs)) {
    throw new Error("Storage paths must be absolute.");
  }
  const boundary = realPath(boundaryAbs);
  return resolveInside(boundary, resolve(targetAbs), boundary);
}

/** Containment by text alone. A path contains itself. */
export function pathContains(parent: string, child: string) {
  const way = relative(parent, child);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Containment that also sees through links, other spellings and mount aliases. */
export function pathContainsOnDisk(parent: string, child: string) {
  if (pathContains(parent, child)) return true;
  const parentStats = statsIfPresent(parent);
  if (!parentStats) return false;
  return pathAndAncestors(resolvedDeepestExistingAncestor(child)).some((folder) => {
    const stats = statsIfPresent(folder);
    return stats !== null && isSameFile(stats, parentStats);
  });
}

export function isSameFile(a: FileIdentity, b: FileIdentity) {
  return a.dev === b.dev && a.ino === b.ino;
}

export type FileIdentity = Pick<BigIntStats, "dev" | "ino">;

/** In a normal run the folder may be a link to another place; an isolated run must stay inside. */
function boundaryUnderHome(boundaryRel: string) {
  const home = realPath(tolmiraHome());
  const boundary = resolve(home, boundaryRel);
  if (isolatedDataHome() !== null) safeAbsolutePathInside(home, boundary);
  return boundary;
}

function resolveInside(realBoundary: string, target: string, label: string) {
  const realTarget = resolveLinks(target, label);
  if (!pathContains(realBoundary, realTarget)) throw new Error(`Path escapes ${label}.`);
  return realTarget;
}

/** The real path of the part that exists, followed by the part that doesn't. */
function resolveLinks(target: string, label: string) {
  let existing = target;
  while (!existsSync(existing) && existing !== dirname(existing)) existing = dirname(existing);
  const base = realPath(existing);
  const missing = relative(existing, target).split(sep).filter(Boolean);
  assertSuffixIsAbsent(label, base, missing);
  return join(base, ...missing);
}

/** What is found here is a dangling link, or came into being since the first look. */
function assertSuffixIsAbsent(label: string, base: string, suffix: string[]) {
  let path = base;
  for (const name of suffix) {
    path = join(path, name);
    let isLink: boolean;
    try {
      isLink = lstatSync(path).isSymbolicLink();
    } catch (error) {
      if (hasErrorCode(error, "ENOENT")) continue;
      throw error;
    }
    throw new Error(
      isLink ? `Path traverses a symlink and escapes ${label}.` : `Path escapes ${label}.`,
    );
  }
}

function resolvedDeepestExistingAncestor(path: string) {
  for (const candidate of pathAndAncestors(resolve(path))) {
    const real = unlessAbsent(() => realPath(candidate));
    if (real !== null) return real;
  }
  throw new Error(`No ancestor of ${path} could be resolved.`);
}

function pathAndAncestors(path: string): string[] {
  const parent = dirname(path);
  return parent === path ? [path] : [path, ...pathAndAncestors(parent)];
}

function statsIfPresent(path: string) {
  return unlessAbsent(() => statSync(path, { bigint: true }));
}
