import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { app } from "#desktop";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { closeSettings, initSettings, type Settings, setSettings } from "../settings";

/**
 * Gives the running test an empty home folder with initialised settings. Call it in the test or
 * in `beforeEach`.
 */
export async function privateDataHome(settings?: Partial<Settings>) {
  const home = temporaryFolder();
  const userData = join(home, "user-data");
  mkdirSync(userData, 0o700);
  const previousHome = process.env.HOME;
  process.env.HOME = home;
  app.setPath("userData", userData);
  onTestFinished(() => {
    closeSettings();
    process.env.HOME = previousHome;
  });

  closeSettings();
  await initSettings();
  if (settings) setSettings(settings);
  return { home, userData, libraryRoot: join(home, "Tolmira", "Library") };
}
