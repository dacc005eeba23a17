// `npm run reset -- <full|database|sample-sfx> [--yes] [--mac-home <folder>]` wipes a developer's data.
import { once } from "node:events";
import { createInterface } from "node:readline";
import { parseArgs } from "node:util";
import {
  fullResetFolders,
  resetDevelopmentState,
} from "../main/upkeep/development-reset/development-reset";
import {
  assertExpectedPaths,
  developmentPaths,
  sampleSoundFxResetPaths,
} from "../main/upkeep/development-reset/reset-paths";
import {
  claimInstanceLock,
  INSTANCE_LOCK_FILE,
} from "../platform/desktop/chromium/single-instance";
import { errorMessage } from "../shared/errors";

const SCOPES = ["full", "database", "sample-sfx"];

try {
  await reset();
} catch (error) {
  console.error(errorMessage(error));
  process.exitCode = 1;
}

async function reset() {
  const options = { yes: { type: "boolean" }, "mac-home": { type: "string" } } as const;
  const { values, positionals } = parseArgs({ options, allowPositionals: true });
  const [scope = "", ...others] = positionals;
  if (!SCOPES.includes(scope) || others.length > 0)
    throw new Error(`Name one of: ${SCOPES.join(", ")}.`);

  const macHome = values["mac-home"];
  const paths = macHome === undefined ? developmentPaths() : developmentPaths(macHome, "darwin");
  assertExpectedPaths(paths);
  if (!claimInstanceLock(paths.userData, () => {}).owned)
    throw new Error("Tolmira is running. Quit it first.");

  const targets = scope === "sample-sfx" ? sampleSoundFxResetPaths(paths) : undefined;
  const folders = scope === "full" ? fullResetFolders(paths) : [paths.database];
  const doomed = targets
    ? [
        "every sample and sound effect, with their tags and presets",
        targets.samples,
        targets.soundFx,
      ]
    : folders;
  console.info(["This deletes for good:", ...doomed].join("\n  "));
  if (!values.yes && !(await isConfirmed())) throw new Error("Nothing was deleted.");

  await resetDevelopmentState(scope, paths, {
    shownTargets: targets,
    lockFile: INSTANCE_LOCK_FILE,
  });
  console.info("Done.");
}

/** The end of the input is a no. */
async function isConfirmed() {
  process.stdout.write('Type "yes" to go on: ');
  const input = createInterface({ input: process.stdin });
  const [answer] = await Promise.race([once(input, "line"), once(input, "close")]);
  input.close();
  return answer?.trim() === "yes";
}
