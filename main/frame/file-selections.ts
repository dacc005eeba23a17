// A page never learns the path of a file that the user chose. It gets a token that works once.
import { randomBytes } from "node:crypto";
import { type BigIntStats, lstatSync, realpathSync } from "node:fs";
import { basename, isAbsolute } from "node:path";
import { type BrowserWindow, dialog } from "#desktop";
import { type FileIdentity, fileIdentity, sameIdentity } from "../../shared/file-identity";

export interface SelectedFile {
  /** With every link on the way resolved. */
  absolutePath: string;
  /** The last component of that path, unchanged. */
  displayName: string;
  identity: FileIdentity;
}

export type SelectedFileFault =
  | "notAbsolute"
  | "notRegular"
  | "wrongSize"
  | "changedWhileInspected"
  | "unavailable"
  | "changedSinceSelected";

export interface SelectedFileRules {
  maxBytes: number;
  refusal(fault: SelectedFileFault): Error;
}

/** The path that the user picks in a dialog on this window, or null when they cancel. */
export async function chooseFile(
  window: BrowserWindow,
  title: string,
  filter: { name: string; extensions: string[] },
): Promise<string | null> {
  const { canceled, filePaths } = await dialog.showOpenDialog(window, {
    title,
    properties: ["openFile"],
    filters: [filter],
  });
  return canceled || filePaths.length !== 1 ? null : (filePaths[0] ?? null);
}

/** Accepts a regular file, no link, of 1 to `maxBytes` bytes. */
export function validateSelectedFile(
  path: unknown,
  { maxBytes, refusal }: SelectedFileRules,
): SelectedFile {
  function read<Value>(look: () => Value) {
    try {
      return look();
    } catch {
      throw refusal("unavailable");
    }
  }
  const statsOf = (entry: string): BigIntStats => read(() => lstatSync(entry, { bigint: true }));

  if (typeof path !== "string" || !isAbsolute(path)) throw refusal("notAbsolute");
  const chosen = statsOf(path);
  if (!chosen.isFile()) throw refusal("notRegular");
  if (chosen.size < 1 || chosen.size > maxBytes) throw refusal("wrongSize");

  const absolutePath = read(() => realpathSync.native(path));
  const resolved = statsOf(absolutePath);
  const identity = fileIdentity(resolved);
  if (!resolved.isFile() || !sameIdentity(identity, fileIdentity(chosen))) {
    throw refusal("changedWhileInspected");
  }
  return { absolutePath, displayName: basename(absolutePath), identity };
}

/** The same check when the file is about to be used. It must still be the file that was chosen. */
export function revalidateSelectedFile(file: SelectedFile, rules: SelectedFileRules): SelectedFile {
  const now = validateSelectedFile(file.absolutePath, rules);
  if (!sameIdentity(now.identity, file.identity)) throw rules.refusal("changedSinceSelected");
  return now;
}

/** The rules for a chosen sound. Every sentence begins with `subject`: "Audio prompt selection". */
export function audioFileRules(
  subject: string,
  refusal: (sentence: string) => Error,
): SelectedFileRules {
  const endings = {
    notAbsolute: "must be an absolute path",
    notRegular: "must be a regular file",
    wrongSize: "must be between 1 byte and 100 MiB",
    changedWhileInspected: "changed while it was being inspected",
    unavailable: "is no longer available",
    changedSinceSelected: "changed after it was selected",
  };
  return {
    maxBytes: 100 * 1024 * 1024,
    refusal: (fault) => refusal(`${subject} ${endings[fault]}`),
  };
}

export function isSelectionToken(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]{43}$/.test(value);
}

/** Entries under tokens that work once. There is no timer: each issue drops what has expired. */
export class OneUseTokens<Entry> {
  readonly #pending = new Map<string, { entry: Entry; expiresAt: number }>();

  constructor(private readonly lifetimeMs: number) {}

  issue(entry: Entry, now = Date.now()): string {
    for (const [token, { expiresAt }] of this.#pending) {
      if (expiresAt <= now) this.#pending.delete(token);
    }
    let token: string;
    do token = randomBytes(32).toString("base64url");
    while (this.#pending.has(token));
    this.#pending.set(token, { entry, expiresAt: now + this.lifetimeMs });
    return token;
  }

  /** Uses the token up, also when it has expired. Undefined for one that is unknown or used. */
  take(token: string, now = Date.now()): { entry: Entry; expired: boolean } | undefined {
    const found = this.#pending.get(token);
    this.#pending.delete(token);
    return found && { entry: found.entry, expired: found.expiresAt <= now };
  }

  /** Drops every entry, or those that match. */
  clear(matches: (entry: Entry) => boolean = () => true) {
    for (const [token, { entry }] of this.#pending) {
      if (matches(entry)) this.#pending.delete(token);
    }
  }
}
