import { readFileSync } from "node:fs";
import type { Submission } from "./wire";

/**
 * How a test makes the stand-in misbehave: `script.json` in its working folder. The file is read
 * anew whenever it matters, so a test can change its mind while the sidecar runs.
 */
export interface SidecarScript {
  /** "silent" answers no request at all, for as long as the script says so. */
  server?: "die" | "silent" | "wrong-version" | "nonsense";
  /** The first rule that fits a job holds. */
  jobs?: JobRule[];
}

export interface JobRule {
  kind?: Submission["kind"];
  promptIncludes?: string;
  /** Stops at a third of the work until the script no longer says so. */
  stall?: boolean;
  fail?: { code: string; message: string };
  die?: "worker" | "sidecar";
  /** The language model's answer. With null the result has no text. */
  reply?: string | null;
  wrong?: "size" | "seed" | "format";
}

export function readScript(): SidecarScript {
  try {
    return JSON.parse(readFileSync("script.json", "utf8"));
  } catch {
    return {};
  }
}

export function ruleFor({ kind, payload }: Submission): JobRule {
  const fits = (rule: JobRule) =>
    (rule.kind ?? kind) === kind && payload.prompt.includes(rule.promptIncludes ?? "");
  return readScript().jobs?.find(fits) ?? {};
}
