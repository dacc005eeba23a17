import { errorMessage } from "../../shared/errors";

/** A failure that the caller tells from others by the exit status. */
export class ExitError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export const USAGE_STATUS = 64;

/** Fewer frames than this give an MP4 without any audio in it. */
export const PAD_SHORT_AUDIO = "apad=whole_len=1000";

/** AAC-LC. With mid/side coding this encoder can lose 3 dB of what both channels share. */
export const AAC_CODEC = ["-c:a", "aac", "-profile:a", "aac_low", "-aac_ms", "0"];

const HEARTBEAT_MS = 1000;

/**
 * Runs a helper's one command. SIGTERM ends it at once, and ffmpeg with it. So does a closed
 * output, which means that the host has died: an empty line now and then finds that out.
 */
export async function runHelperProgram(command: (args: string[]) => Promise<void>) {
  const leave = () => process.exit(1);
  process.on("SIGTERM", leave).on("SIGINT", leave);
  process.stdout.on("error", leave);
  setInterval(() => process.stdout.write("\n"), HEARTBEAT_MS).unref();
  try {
    await command(process.argv.slice(2));
  } catch (error) {
    const status = error instanceof ExitError ? error.status : 1;
    process.stderr.write(`${errorMessage(error)}\n`, () => process.exit(status));
  }
}
