/*
 * Replaces the console's methods with ones that redact their arguments once and send the same text
 * to the log file and then to the terminal. A failure on one side doesn't keep the line from the
 * other. The module holds a single log file, so repeated initialization returns the same path
 * without wrapping the console again.
 */
import type { EventEmitter } from "node:events";
import { join } from "node:path";
import { hasErrorCode } from "./error-codes";
import { LogFile } from "./log-file";
import { sanitizeLogArguments } from "./log-redaction";

const LEVELS = ["debug", "error", "info", "log", "warn"] as const;
type Level = (typeof LEVELS)[number];

let logFile: LogFile | undefined;

/** From here on every console line is redacted and also goes to the log. Gives the log's path. */
export function initializeFileLogging(userDataPath: string): string {
  if (!logFile) {
    logFile = new LogFile(join(userDataPath, "logs"));
    captureConsole(logFile);
    // The monitor event lets the crash be logged without counting as handling it, so the process
    // still ends as it would have.
    process.on("uncaughtExceptionMonitor", (error) => console.error("Uncaught exception", error));
    console.info(`[logging] initialized ${logFile.path}`);
  }
  return logFile.path;
}

interface ConsoleOptions {
  target?: Record<Level, (...args: unknown[]) => void>;
  stdout?: EventEmitter;
  stderr?: EventEmitter;
}

/** Neither a full disk nor a closed terminal ever raises an error in the code that logs. */
export function captureConsole(
  file: Pick<LogFile, "append">,
  { target = console, stdout = process.stdout, stderr = process.stderr }: ConsoleOptions = {},
) {
  // Copied before the methods are replaced. Printing through `target` would call the new methods
  // and never end.
  const kept = { ...target };
  const closedStreams = new Set<EventEmitter>();

  function noteFailure(stream: EventEmitter, error: unknown) {
    // Other errors, such as a full disk behind a redirected terminal, may pass, so the stream
    // stays in use.
    if (hasErrorCode(error, "EIO", "EPIPE")) closedStreams.add(stream);
  }

  function print(level: Level, text: string) {
    const stream = level === "error" || level === "warn" ? stderr : stdout;
    try {
      if (!closedStreams.has(stream)) kept[level](text);
    } catch (error) {
      noteFailure(stream, error);
    }
  }

  // Streams also report failures later, as events, and an "error" event without a listener would
  // be thrown.
  for (const stream of [stdout, stderr]) stream.on("error", (error) => noteFailure(stream, error));
  for (const level of LEVELS) {
    target[level] = (...args) => {
      const text = sanitizeLogArguments(args).join(" ");
      try {
        file.append(`${new Date().toISOString()} ${level.toUpperCase()} ${text}\n`);
      } catch (error) {
        // Goes straight to the terminal, because `console.error` would try the failing file again.
        print("error", sanitizeLogArguments(["Tolmira file logging failed", error]).join(" "));
      }
      print(level, text);
    };
  }
}
