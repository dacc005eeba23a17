import { type ChildProcess, spawn } from "node:child_process";
import { join } from "node:path";
import { findBrowser } from "../../platform/desktop/chromium/find-browser.mjs";
import { readScript } from "../../platform/live-helper/script";
import { EXECUTABLE, fromRoot } from "../../scripts/build/locations.mjs";
import { liveCapturePath, scriptLiveHelper } from "./live-helper-script";
import { until } from "./until";

export interface HostOptions {
  env?: Record<string, string>;
  args?: string[];
  executable?: string;
}

/** Nothing listens on this port. */
const NOWHERE = "http://127.0.0.1:9";

/** No test can reach a real service, whatever the person who runs it has set. */
export const NO_SERVICES = {
  TOLMIRA_STABILITY_URL: NOWHERE,
  TOLMIRA_GEMINI_URL: NOWHERE,
  TOLMIRA_FEEDBACK_URL: NOWHERE,
  TOLMIRA_UPDATE_FEED_URL: NOWHERE,
  TOLMIRA_UPDATE_PUBLIC_KEY: "",
  TOLMIRA_ANALYTICS_ORIGIN: NOWHERE,
};

export function userDataOf(home: string) {
  return join(home, "user-data");
}

/** One launch of the installed application in a private home. */
export class HostProcess {
  /** The exit status, or null when a signal ended it. */
  readonly exited: Promise<number | null>;
  readonly #child: ChildProcess;
  /** Everything it wrote to standard output and standard error. */
  output = "";

  constructor(home: string, { env, args = [], executable = EXECUTABLE }: HostOptions = {}) {
    const switches = [`--user-data-dir=${userDataOf(home)}`, "--remote-debugging-port=0"];
    // TOLMIRA_SHOW_WINDOWS=1 lets a person watch.
    if (!process.env.TOLMIRA_SHOW_WINDOWS) switches.push("--headless");
    // A copied home still names the capture of its original.
    scriptLiveHelper({ home }, { ...readScript(home), capture: liveCapturePath({ home }) });
    this.#child = spawn(executable, [...switches, ...args], {
      env: {
        ...process.env,
        ...NO_SERVICES,
        // A small Mac would refuse the larger models.
        TOLMIRA_MACHINE_PROFILE: fromRoot("platform/machine/m5-max-64gb.json"),
        // A private home has no downloaded browser.
        TOLMIRA_BROWSER: findBrowser() ?? "",
        HOME: home,
        XDG_CONFIG_HOME: join(home, ".config"),
        ...env,
      },
      stdio: ["ignore", "pipe", "pipe"],
    });
    for (const stream of [this.#child.stdout, this.#child.stderr]) {
      stream?.setEncoding("utf8").on("data", (text) => {
        this.output += text;
      });
    }
    this.exited = new Promise((resolve) => this.#child.once("close", resolve));
  }

  get pid() {
    return this.#child.pid as number;
  }

  get isRunning() {
    return this.#child.exitCode === null && this.#child.signalCode === null;
  }

  signal(signal: NodeJS.Signals) {
    this.#child.kill(signal);
  }

  /** Like `until`, but gives up as soon as the application has ended. */
  until<Value>(what: string, look: Parameters<typeof until<Value>>[1]) {
    return until<Value>(what, () => {
      if (this.isRunning) return look();
      throw new Error(`The application ended before ${what} came:\n${this.output}`);
    });
  }

  debuggingAddress() {
    return this.until("the browser", () => /DevTools listening on (\S+)\n/.exec(this.output)?.[1]);
  }
}
