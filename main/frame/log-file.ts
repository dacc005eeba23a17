/*
 * Appends lines synchronously to one file and shifts it through numbered older names before a line
 * would exceed the limit. The size is read from disk once, at construction, and counted in memory
 * afterwards, so bytes written by anyone else go unnoticed.
 */
import { appendFileSync, chmodSync, existsSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";

export const MAX_LOG_BYTES = 5 * 1024 * 1024;
const RETAINED_LOGS = 3;

/** The private, rotating log. It keeps no buffer, so a crash loses no record. */
export class LogFile {
  readonly path: string;
  #bytes = 0;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // `mkdirSync` applies its mode just to folders it creates, so an existing one needs this.
    chmodSync(folder, 0o700);
    this.path = join(folder, "tolmira.log");
    if (!existsSync(this.path)) return;
    chmodSync(this.path, 0o600);
    this.#bytes = statSync(this.path).size;
    if (this.#bytes >= MAX_LOG_BYTES) this.#rotate();
  }

  append(line: string) {
    const lineBytes = Buffer.byteLength(line);
    // A line longer than the whole limit is still written in one piece, after a rotation.
    if (this.#bytes + lineBytes > MAX_LOG_BYTES) this.#rotate();
    appendFileSync(this.path, line, { mode: 0o600 });
    this.#bytes += lineBytes;
  }

  #rotate() {
    // Goes from oldest to youngest, so each rename overwrites a name that is no longer needed: .2
    // replaces .3, .1 becomes .2, and the current file becomes .1.
    for (let age = RETAINED_LOGS; age > 0; age -= 1) {
      const younger = age === 1 ? this.path : `${this.path}.${age - 1}`;
      if (existsSync(younger)) renameSync(younger, `${this.path}.${age}`);
    }
    this.#bytes = 0;
  }
}
