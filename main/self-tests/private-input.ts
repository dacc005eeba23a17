// The files in which a harness tells a self-test what must not stand on a command line.
import { lstatSync, readFileSync, unlinkSync } from "node:fs";
import { isAbsolute, relative } from "node:path";
import { isRecord } from "../../shared/guards";
import { pathContains } from "../storage/safe-paths";

/**
 * After a reader returns, processMarker is 32 lower-case hex digits, both paths are absolute, and
 * resultPath lies below tempRoot without being tempRoot itself.
 */
interface CommonInput {
  processMarker: string;
  tempRoot: string;
  resultPath: string;
}

export interface ReleaseSmokeInput extends CommonInput {
  hfToken: string;
}

export interface EditorSpikeInput extends CommonInput {
  audioPath: string;
}

/**
 * The members are checked after the file has been deleted, so a harness must write a new file
 * after any of these refusals. The messages name the member and leave out its value.
 */
export function readReleaseSmokeInput(inputPath: string): ReleaseSmokeInput {
  const label = "Release smoke input";
  const { hfToken, processMarker, tempRoot, resultPath } = consumePrivateJson(inputPath, label);
  if (typeof hfToken !== "string" || hfToken === "") throw new Error(`${label} requires hfToken`);
  if (!isMarker(processMarker)) throw new Error(`${label} requires a process marker`);
  if (!isAbsolutePath(tempRoot)) throw new Error(`${label} requires an absolute tempRoot`);
  if (!isAbsolutePath(resultPath)) throw new Error(`${label} requires an absolute resultPath`);
  if (!liesBelow(tempRoot, resultPath)) {
    throw new Error("Release smoke resultPath must be inside tempRoot");
  }
  return { hfToken, processMarker, tempRoot, resultPath };
}

export function readEditorSpikeInput(inputPath: string): EditorSpikeInput {
  const label = "Editor-spike input";
  const { tempRoot, processMarker, audioPath, resultPath } = consumePrivateJson(inputPath, label);
  // This comes before the containment checks because relative() would resolve a relative root
  // against the working directory.
  if (!isAbsolutePath(tempRoot)) throw new Error(`${label} requires an absolute tempRoot`);
  if (!isMarker(processMarker)) throw new Error(`${label} requires a process marker`);
  if (typeof audioPath !== "string") throw new Error(`${label} requires an audioPath`);
  if (typeof resultPath !== "string") throw new Error(`${label} requires a resultPath`);
  assertPathInside(tempRoot, audioPath, "Editor-spike audioPath");
  assertPathInside(tempRoot, resultPath, "Editor-spike resultPath");
  // The audio must already exist, since lstat throws for a missing path. The result path gets no
  // such check and may still be unwritten.
  assertPrivateRegularFile(audioPath, "Editor-spike audio fixture");
  return { audioPath, processMarker, resultPath, tempRoot };
}

/** Deletes the file as soon as it has been parsed, whatever its members turn out to be. */
function consumePrivateJson(path: string, label: string): Record<string, unknown> {
  assertPrivateRegularFile(path, label);
  const text = readFileSync(path, "utf8");
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    // The parser's own message quotes the text around the fault, and with it the token.
    throw new Error(`${label} is not valid JSON`);
  }
  // Placed after parsing, so broken JSON stays on disk, and before the member checks, so a refused
  // token does not.
  unlinkSync(path);
  // A value that is no record turns into an empty object, and the reader's first member check then
  // refuses it.
  return isRecord(value) ? value : {};
}

function assertPrivateRegularFile(path: string, label: string) {
  if (!isAbsolute(path)) throw new Error(`${label} path must be absolute`);
  // lstat describes a link itself, so a symlink to a good file fails isFile below.
  const stats = lstatSync(path);
  // The mask keeps the group and other bits: 0o600 leaves 0 and passes, 0o640 leaves 0o040 and is
  // refused.
  if (!stats.isFile() || (stats.mode & 0o077) !== 0) {
    throw new Error(`${label} must be a private regular file`);
  }
  // Node has no getuid on Windows, where the owner check is skipped.
  if (process.getuid && stats.uid !== process.getuid()) {
    throw new Error(`${label} has the wrong owner`);
  }
}

function assertPathInside(root: string, candidate: string, label: string) {
  if (!isAbsolute(candidate)) throw new Error(`${label} must be absolute`);
  if (!liesBelow(root, candidate)) {
    throw new Error(`${label} must be inside the editor-spike temp root`);
  }
}

function liesBelow(root: string, candidate: string) {
  // relative() gives an empty string when both paths are the same, which rules out the root itself
  // as a file's place.
  return relative(root, candidate) !== "" && pathContains(root, candidate);
}

function isMarker(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{32}$/.test(value);
}

function isAbsolutePath(value: unknown): value is string {
  return typeof value === "string" && isAbsolute(value);
}
