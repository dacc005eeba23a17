import { existsSync, readFileSync, renameSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { HelperOperation } from "../../shared/instruments/helper-contract";
import type { MidiSourceInfo } from "../../shared/instruments/live-session";

/** How a test steers the stand-in: a file in the home folder, read anew whenever it matters. */
export interface LiveHelperScript {
  /** In place of the device, all that is played is appended to this file: raw 16-bit stereo. */
  capture?: string;
  /** In place of the machine's. */
  midiSources?: (MidiSourceInfo & { notes?: number[] })[];
  /** The first rule that fits a request holds. */
  rules?: RequestRule[];
  /** Starts a child, and both ignore `shutdown` and SIGTERM. */
  stubborn?: boolean;
}

interface RequestRule {
  op?: HelperOperation;
  /** Refuses with this code. */
  fail?: string;
  stall?: boolean;
  die?: boolean;
  /** Sent as the line, in place of the answer. */
  answer?: string;
  /** Struck from the file when it is used. */
  once?: boolean;
}

const OWN_PATH = scriptPath(homedir());
let lastRead: { version?: string; script: LiveHelperScript } = { script: {} };

export function readScript(home = homedir()): LiveHelperScript {
  try {
    // Nearly always there is none, and that is found out faster without an exception.
    return existsSync(scriptPath(home)) ? JSON.parse(readFileSync(scriptPath(home), "utf8")) : {};
  } catch {
    return {};
  }
}

export function writeScript(script: LiveHelperScript, home = homedir()) {
  const partial = `${scriptPath(home)}.${process.pid}`;
  writeFileSync(partial, JSON.stringify(script));
  renameSync(partial, scriptPath(home));
}

export function takeRule(op: unknown): RequestRule {
  const script = currentScript();
  const { rules = [] } = script;
  const rule = rules.find((candidate) => (candidate.op ?? op) === op) ?? {};
  if (rule.once) writeScript({ ...script, rules: rules.filter((other) => other !== rule) });
  return rule;
}

/** Every note waits for this, so the file is opened only when it has changed. */
function currentScript() {
  const stats = statSync(OWN_PATH, { throwIfNoEntry: false });
  const version = stats && `${stats.ino} ${stats.size} ${stats.ctimeMs}`;
  if (version !== lastRead.version) lastRead = { version, script: readScript() };
  return lastRead.script;
}

function scriptPath(home: string) {
  return join(home, ".tolmira-live-helper.json");
}
