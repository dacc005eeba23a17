import { homedir } from "node:os";

let isolatedRoot: string | null = null;

/** The folder under which the library and the models lie until the user moves them. */
export function tolmiraHome(): string {
  return isolatedRoot ?? homedir();
}

/** Null in a normal run. */
export function isolatedDataHome(): string | null {
  return isolatedRoot;
}

/**
 * Keeps an automated run or a test profile away from the user's files, for the rest of the process.
 * The caller has made sure that `root` is private, and nothing has touched storage yet.
 */
export function setIsolatedDataHome(root: string) {
  if (isolatedRoot !== null) throw new Error("The isolated data home is already configured.");
  isolatedRoot = root;
}
