import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { getPath, usesDefaultProfile } from "./locations";

const KEY_BYTES = 32;
const SERVICE = "Tolmira Safe Storage";

interface KeyStoreCommands {
  program: string;
  find: string[];
  /** Told apart from a locked or absent store, whose key must never be replaced. */
  isNotFound(status: number | null, complaint: string): boolean;
  /** The key goes through standard input: other users can read a command line. */
  store(hexKey: string): { args: string[]; input: string };
}

const KEYCHAIN: KeyStoreCommands = {
  program: "/usr/bin/security",
  find: ["find-generic-password", "-s", SERVICE, "-w"],
  isNotFound: (status) => status === 44,
  store: (hexKey) => ({
    args: ["-i"],
    input: `add-generic-password -a Tolmira -s "${SERVICE}" -w ${hexKey}\n`,
  }),
};

const SECRET_SERVICE: KeyStoreCommands = {
  program: "secret-tool",
  find: ["lookup", "service", SERVICE],
  isNotFound: (status, complaint) => status === 1 && complaint === "",
  store: (hexKey) => ({ args: ["store", `--label=${SERVICE}`, "service", SERVICE], input: hexKey }),
};

let fromSystem: { key: Buffer | undefined } | undefined;

/** The key in the operating system's key store, made at first use. Asked for once per run. */
export function systemKeyStore(): Buffer | undefined {
  if (!usesDefaultProfile()) return undefined;
  fromSystem ??= { key: askKeyStore(process.platform === "darwin" ? KEYCHAIN : SECRET_SERVICE) };
  return fromSystem.key;
}

/** The key in a private file of the data folder, made at first use. */
export function keyFile(): Buffer | undefined {
  const path = join(getPath("userData"), "safe-storage.key");
  try {
    if (!existsSync(path)) {
      mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
      writeFileSync(`${path}.partial`, randomBytes(KEY_BYTES), { mode: 0o600, flush: true });
      renameSync(`${path}.partial`, path);
    }
    return wholeKey(readFileSync(path));
  } catch (error) {
    console.warn("[shell] The encryption key can't be used:", error);
    return undefined;
  }
}

function askKeyStore({ program, find, isNotFound, store }: KeyStoreCommands) {
  const run = (args: string[], input?: string) =>
    spawnSync(program, args, { input, encoding: "utf8", timeout: 60_000 });
  let found = run(find);
  if (isNotFound(found.status, found.stderr)) {
    const { args, input } = store(randomBytes(KEY_BYTES).toString("hex"));
    run(args, input);
    found = run(find);
  }
  return found.status === 0 ? wholeKey(Buffer.from(found.stdout.trim(), "hex")) : undefined;
}

function wholeKey(key: Buffer) {
  return key.length === KEY_BYTES ? key : undefined;
}
