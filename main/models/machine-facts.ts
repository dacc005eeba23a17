import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { totalmem } from "node:os";
import { isIntegerBetween, isRecord } from "../../shared/guards";
import type { SystemInfo } from "../../shared/models";
import { resourcePath } from "../frame/application-paths";

/** What decides which models fit. Windows, menus and updates ask the true platform instead. */
type MachineFacts = Pick<SystemInfo, "platform" | "arch" | "chipFamily" | "totalMemoryBytes">;

let mac: MachineFacts | undefined;
let profile: { path: string; facts: MachineFacts } | undefined;

/**
 * A Mac is asked what it is. No other machine could run a model, so there the shipped profile answers
 * for it. TOLMIRA_MACHINE_PROFILE names another, by which tests are the same on every machine.
 */
export function machineFacts(): MachineFacts {
  const { TOLMIRA_MACHINE_PROFILE } = process.env;
  if (process.platform === "darwin" && !TOLMIRA_MACHINE_PROFILE) {
    mac ??= {
      platform: process.platform,
      arch: process.arch,
      chipFamily: detectChipFamily(),
      totalMemoryBytes: totalmem(),
    };
    return mac;
  }
  const path = TOLMIRA_MACHINE_PROFILE || resourcePath("machine/profile.json");
  if (profile?.path !== path) {
    profile = { path, facts: readProfile(path) };
    console.info(`[models] The machine's facts come from the profile ${path}`);
  }
  return profile.facts;
}

function detectChipFamily() {
  try {
    const args = ["-n", "machdep.cpu.brand_string"];
    return execFileSync("/usr/sbin/sysctl", args, { encoding: "utf8" }).trim() || null;
  } catch {
    return null;
  }
}

function readProfile(path: string): MachineFacts {
  const value: unknown = JSON.parse(readFileSync(path, "utf8"));
  const { platform, arch, chipFamily, totalMemoryBytes } = isRecord(value) ? value : {};
  if (
    typeof platform !== "string" ||
    typeof arch !== "string" ||
    (typeof chipFamily !== "string" && chipFamily !== null) ||
    !isIntegerBetween(totalMemoryBytes, 0)
  ) {
    throw new Error(
      `A machine profile needs platform, arch, chipFamily and totalMemoryBytes: ${path}`,
    );
  }
  return { platform, arch, chipFamily, totalMemoryBytes };
}
