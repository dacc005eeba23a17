import { existsSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { temporaryFolder } from "../setup/temporary-folder";
import { until } from "./until";

type Moment = "renamed to" | "about to unlink";

/**
 * Catches the host between two of its file operations, at a moment too short to hit from outside.
 * Launch the application with `env`. A wire trips once.
 */
export class Tripwire {
  readonly #folder = temporaryFolder();
  readonly env = {
    NODE_OPTIONS: `--import=${new URL("tripwire-preload.mjs", import.meta.url)}`,
    TRIPWIRE_FOLDER: this.#folder,
  };

  killWhen(moment: Moment, path: RegExp) {
    this.#set({ moment, path: path.source, action: "kill" });
  }

  /** Keeps that one asynchronous operation from ending until `release`. The host runs on. */
  waitWhen(moment: Moment, path: RegExp) {
    this.#set({ moment, path: path.source, action: "wait" });
  }

  tripped() {
    return until("the tripwire", () => existsSync(join(this.#folder, "tripped")));
  }

  release() {
    rmSync(join(this.#folder, "tripped"), { force: true });
  }

  #set(wire: object) {
    this.release();
    writeFileSync(join(this.#folder, "partial"), JSON.stringify(wire));
    renameSync(join(this.#folder, "partial"), join(this.#folder, "set"));
  }
}
