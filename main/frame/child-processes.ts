import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { createInterface } from "node:readline";

interface ChildOptions {
  /** Names the child in the log: "[sidecar] …". */
  name: string;
  command: string;
  args?: readonly string[];
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** Hears every output line. The default writes it to the log; with null the caller reads. */
  onLine?: ((line: string, stream: "stdout" | "stderr") => void) | null;
}

export interface ChildExit {
  code: number | null;
  signal: NodeJS.Signals | null;
  /** Set when the program could not be started at all. */
  error?: Error;
}

export interface Child {
  readonly process: ChildProcessWithoutNullStreams;
  /** Never rejects. */
  readonly exited: Promise<ChildExit>;
  /** Signals the child's whole process group. Does nothing once the child has ended. */
  signal(signal: NodeJS.Signals): void;
  /** Asks the child to close, and kills it when it hasn't after `graceMs`. */
  stop(graceMs?: number): Promise<ChildExit>;
}

const running = new Map<Child, string>();

/** The one way the host starts a program: in its own process group, with its output logged. */
export function launchChild({ name, command, args = [], cwd, env, onLine }: ChildOptions): Child {
  const child = spawn(command, args, { cwd, env, detached: true });
  const hear = onLine ?? ((line) => console.info(`[${name}] ${line}`));
  for (const stream of onLine === null ? [] : (["stdout", "stderr"] as const)) {
    createInterface({ input: child[stream] }).on("line", (line) => hear(line, stream));
  }
  // Writing to a child that has just died fails with EPIPE; its exit tells the better story.
  child.stdin.on("error", () => {});

  const exited = new Promise<ChildExit>((resolve) => {
    const end = (exit: ChildExit) => {
      running.delete(handle);
      resolve(exit);
    };
    child.once("exit", (code, signal) => end({ code, signal }));
    child.once("error", (error) => end({ code: null, signal: null, error }));
  });

  const handle: Child = {
    process: child,
    exited,
    signal(signal) {
      if (child.pid === undefined || !running.has(handle)) return;
      try {
        process.kill(-child.pid, signal);
      } catch {
        // The group is gone, or on macOS holds only zombies, which answers EPERM.
        child.kill(signal);
      }
    },
    async stop(graceMs = 2000) {
      child.stdin.end();
      handle.signal("SIGTERM");
      const kill = setTimeout(() => handle.signal("SIGKILL"), graceMs);
      return exited.finally(() => clearTimeout(kill));
    },
  };
  running.set(handle, name);
  return handle;
}

export function runningChildNames(): string[] {
  return [...running.values()];
}
