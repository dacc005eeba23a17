// What the sidecar and the live helper are both started in.
import { chmodSync, lstatSync, mkdirSync } from "node:fs";
import { isOwn } from "../storage/file-ownership";

const PASSED_VARIABLES = [
  "HOME",
  "LANG",
  "LC_ALL",
  "LC_CTYPE",
  "PATH",
  "SSL_CERT_DIR",
  "SSL_CERT_FILE",
  "SYSTEM_VERSION_COMPAT",
  "TMPDIR",
];

export function sanitizedEnvironment(source = process.env): NodeJS.ProcessEnv {
  return Object.fromEntries(
    Object.entries(source).filter(([name]) => PASSED_VARIABLES.includes(name)),
  );
}

/** Not under TMPDIR: on a Mac that alone takes half of the length a socket's path may have. */
export function socketFolderPath(): string {
  return `/tmp/tolmira-${process.getuid?.() ?? 0}`;
}

export function ensurePrivateFolder(
  path: string,
  refusals: { notAFolder: string; wrongOwner?: string },
): string {
  // Whatever else stands there is judged below, a dangling link included.
  if (!lstatSync(path, { throwIfNoEntry: false })) {
    mkdirSync(path, { recursive: true, mode: 0o700 });
  }
  const stats = lstatSync(path);
  if (!stats.isDirectory()) throw new Error(refusals.notAFolder);
  if (!isOwn(stats)) throw new Error(refusals.wrongOwner ?? refusals.notAFolder);
  chmodSync(path, 0o700);
  return path;
}
