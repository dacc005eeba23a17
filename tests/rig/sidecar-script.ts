import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SidecarScript } from "../../platform/sidecar/script";

/** Tells the stand-in sidecar how to misbehave from now on. An empty script heals it. */
export function scriptSidecar({ userData }: { userData: string }, script: SidecarScript) {
  const folder = join(userData, "sidecar-runtime");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, "script.partial"), JSON.stringify(script));
  renameSync(join(folder, "script.partial"), join(folder, "script.json"));
}
