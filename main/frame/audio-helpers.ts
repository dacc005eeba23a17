import { once } from "node:events";
import { lstat } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { app } from "#desktop";
import { setAwakeTimeout } from "../../shared/awake-timeout";
import { resourcePath } from "./application-paths";
import { type Child, launchChild } from "./child-processes";

/** The programs that convert audio and render audiograms. */
export const AUDIO_HELPERS = ["audio-export", "audiogram-export"] as const;
type AudioHelper = (typeof AUDIO_HELPERS)[number];

export interface AudioHelperOptions {
  /** The failure when a link, a folder or a file that can't be run lies in the helper's place. */
  unsafeMessage: string;
  /** For each of its two outputs. A helper that writes more is killed. */
  maxOutputBytes: number;
  timeoutMs?: number;
  signal?: AbortSignal;
  /** After an abort the helper is asked to end, and has this long. Without it, it is killed. */
  graceMs?: number;
  /** Hears the standard output, which then has no limit. Too much error output is only dropped. */
  onOutput?: (chunk: Buffer) => void;
}

/** The helper ran, and did not succeed. */
export class AudioHelperError extends Error {
  override name = "AudioHelperError";

  constructor(
    reason: string,
    /** Null when the helper was killed, or stopped by us. */
    readonly exitStatus: number | null,
    readonly stderr: string,
  ) {
    super(`Audio helper ${reason}${stderr && `: ${stderr.slice(0, 2000)}`}`);
  }
}

export function audioHelperPath(helper: AudioHelper) {
  const program = `tolmira-${helper}`;
  return app.isPackaged
    ? resourcePath(helper, program)
    : resolve("native", helper, "dist", program);
}

/** Answers the helper's standard output. Whatever the outcome, the helper has ended by then. */
export async function runAudioHelper(
  helper: AudioHelper,
  args: readonly string[],
  { unsafeMessage, maxOutputBytes, timeoutMs, signal, graceMs, onOutput }: AudioHelperOptions,
): Promise<string> {
  const command = audioHelperPath(helper);
  const program = await lstat(command);
  if (!program.isFile() || (program.mode & 0o111) === 0) throw new Error(unsafeMessage);
  signal?.throwIfAborted();

  const env = { LANG: "en_US.UTF-8" };
  const cwd = dirname(command);
  const child = launchChild({ name: helper, command, args, cwd, env, onLine: null });
  child.process.stdin.end();

  let stoppedBecause: string | undefined;
  const stop = (reason: string, patienceMs?: number) => {
    stoppedBecause ??= reason;
    if (patienceMs) void child.stop(patienceMs);
    else child.signal("SIGKILL");
  };
  const stdout = new LimitedText(maxOutputBytes);
  const stderr = new LimitedText(maxOutputBytes);
  child.process.stdout.on("data", (chunk: Buffer) => {
    if (onOutput) onOutput(chunk);
    else if (!stdout.add(chunk)) stop("wrote too much");
  });
  child.process.stderr.on("data", (chunk: Buffer) => {
    if (!stderr.add(chunk) && !onOutput) stop("wrote too much");
  });
  const abort = () => stop("was aborted", graceMs);
  signal?.addEventListener("abort", abort);
  const callOffDeadline = timeoutMs
    ? setAwakeTimeout(() => stop("took too long"), timeoutMs)
    : undefined;

  const exit = await ended(child);
  callOffDeadline?.();
  signal?.removeEventListener("abort", abort);

  if (exit.error) throw exit.error;
  if (stoppedBecause) throw new AudioHelperError(stoppedBecause, null, stderr.text.trim());
  if (exit.code === 0) return stdout.text;
  const reason = exit.signal ? `was ended by ${exit.signal}` : `ended with status ${exit.code}`;
  throw new AudioHelperError(reason, exit.code, stderr.text.trim());
}

/** Waits for the last output too, which can arrive after the exit. */
async function ended({ process: child, exited }: Child) {
  const closed = once(child, "close").catch(() => {});
  const exit = await exited;
  if (child.pid === undefined) return exit;
  try {
    // What a crashed helper had started would go on writing, and hold the pipes open.
    process.kill(-child.pid, "SIGKILL");
  } catch {
    // Nothing of its group is left, as it should be.
  }
  await closed;
  return exit;
}

class LimitedText {
  readonly #chunks: Buffer[] = [];
  #bytesLeft: number;

  constructor(maxBytes: number) {
    this.#bytesLeft = maxBytes;
  }

  /** False from the chunk on that no longer fits. */
  add(chunk: Buffer) {
    this.#bytesLeft -= chunk.length;
    if (this.#bytesLeft >= 0) this.#chunks.push(chunk);
    return this.#bytesLeft >= 0;
  }

  get text() {
    return Buffer.concat(this.#chunks).toString();
  }
}
