// Banks lie in ~/Tolmira/Instruments/vorel/banks/<model>, where only the user can put anything.
import {
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmdirSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { errorMessage } from "../../shared/errors";
import { tolmiraHome } from "../frame/data-home";
import { isOwn } from "../storage/file-ownership";
import { VorelError } from "./vorel-errors";

const BANK_ROOT = ["Instruments", "vorel", "banks"];
const LEGACY_BANK_ROOT = ["Library", "instruments", "vorel", "banks"];
const UNSAFE_FOLDER = "The Vorel bank directory is not a safe owned directory";

/** Banks are listed often, and each of these is worth one line of the log. */
const warnings = new Set<string>();

export function invalidBank(message: string) {
  return new VorelError(409, message, "bank_invalid");
}

export function bankModelDirectory(modelId: string): string {
  const root = migrateLegacyBankRoot();
  privateBankDirectory(root, BANK_ROOT);
  return privateBankDirectory(root, [...BANK_ROOT, modelId]);
}

/**
 * Never fails: the next list, save or load tries again. It must be the first to create the data
 * folder, which anybody else would make as open as the umask allows.
 */
export function migrateLegacyVorelBanksAtStartup() {
  try {
    migrateLegacyBankRoot();
  } catch (error) {
    console.warn(`[vorel] legacy bank migration deferred: ${errorMessage(error)}`);
  }
}

/** Moves the banks that an older version kept in the library. Answers the data root. */
function migrateLegacyBankRoot(): string {
  const root = assertCanonicalTolmiraRoot();
  const legacy = findLegacyBankRoot(root);
  if (!legacy) return root;

  const banks = join(privateBankDirectory(root, BANK_ROOT.slice(0, -1)), "banks");
  if (exists(banks)) mergeLegacyBanks(legacy, ensureSafeFolder(banks));
  else renameSync(legacy, banks);
  if (removeIfEmpty(dirname(legacy))) removeIfEmpty(dirname(dirname(legacy)));
  return root;
}

function assertCanonicalTolmiraRoot() {
  if (!process.getuid) {
    throw new VorelError(
      503,
      "Vorel bank storage requires a POSIX user identity",
      "runtime_unavailable",
    );
  }
  const root = join(realpathSync.native(tolmiraHome()), "Tolmira");
  return ensureSafeFolder(root, "The Tolmira data directory is not a safe owned directory");
}

function privateBankDirectory(root: string, names: string[]) {
  if (names.some((name) => name === ".." || name.includes("/"))) {
    throw invalidBank("The Vorel bank path escaped Tolmira");
  }
  const target = names.reduce((parent, name) => ensureSafeFolder(join(parent, name)), root);
  const handle = openSync(
    target,
    constants.O_RDONLY | constants.O_DIRECTORY | constants.O_NOFOLLOW,
  );
  try {
    if (!isOwn(fstatSync(handle))) throw invalidBank(UNSAFE_FOLDER);
    fchmodSync(handle, 0o700);
    if (realpathSync.native(target) !== target)
      throw invalidBank("The Vorel bank directory is not canonical");
  } finally {
    closeSync(handle);
  }
  return target;
}

function ensureSafeFolder(path: string, refusal = UNSAFE_FOLDER) {
  if (!exists(path)) mkdirSync(path, { recursive: true, mode: 0o700 });
  const fault = folderFault(path);
  if (!fault) return path;
  warnOnce(`[vorel] banks are unavailable: ${path} ${fault}`);
  throw invalidBank(refusal);
}

function folderFault(path: string) {
  const stats = lstatSync(path);
  if (!stats.isDirectory()) return "is a link or no folder";
  if (!isOwn(stats)) return "belongs to another user";
  if (stats.mode & 0o022) return "can be written by its group or by others";
  return realpathSync.native(path) === path ? undefined : "is not its own real path";
}

function findLegacyBankRoot(root: string) {
  let path = root;
  for (const name of LEGACY_BANK_ROOT) {
    path = join(path, name);
    if (!exists(path)) return undefined;
    if (folderFault(path)) {
      warnOnce(`[vorel] legacy bank migration skipped: ${path} is not a plain owned directory`);
      return undefined;
    }
  }
  return path;
}

/** No file is ever replaced. One whose two names are both taken stays where it is. */
function mergeLegacyBanks(legacy: string, banks: string) {
  for (const model of readdirSync(legacy, { withFileTypes: true })) {
    if (!model.isDirectory()) continue;
    const from = join(legacy, model.name);
    for (const file of readdirSync(from, { withFileTypes: true })) {
      if (!file.isFile()) continue;
      const ownName = join(ensureSafeFolder(join(banks, model.name)), file.name);
      const free = [ownName, `${ownName}.legacy`].find((path) => !exists(path));
      if (free) renameSync(join(from, file.name), free);
    }
    removeIfEmpty(from);
  }
  removeIfEmpty(legacy);
}

function removeIfEmpty(folder: string) {
  try {
    rmdirSync(folder);
    return true;
  } catch {
    return false;
  }
}

/** A dangling link counts. */
function exists(path: string) {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

function warnOnce(warning: string) {
  if (!warnings.has(warning)) console.warn(warning);
  warnings.add(warning);
}
