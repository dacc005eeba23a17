/*
 * Makes home folders for tests to launch the application in, either empty or already past setup.
 * One real setup is run per build and kept as a template in the build output; each later request
 * gets a copy of its own. An instance lock decides which process makes the template, and the
 * others learn that it is ready from its name appearing on disk.
 */
import {
  copyFileSync,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { claimInstanceLock } from "../../platform/desktop/chromium/single-instance";
import { DIST } from "../../scripts/build/locations.mjs";
import { builtStamp } from "../../scripts/build/steps.mjs";
import type { OnboardingStatus } from "../../shared/onboarding";
import { Application } from "./application";
import { until } from "./until";

/** A home that Tolmira has never seen. */
export function freshHome(): string {
  // Resolved because the temporary folder can lie behind a symlink, as /var does on macOS, while
  // audiogramProcesses looks for the home as plain text in process arguments.
  return realpathSync.native(mkdtempSync(join(tmpdir(), "tolmira-e2e-")));
}

/**
 * Concurrent callers in one process share this promise. A rejection stays in it too, so later
 * callers fail with the same error.
 */
let templateOnce: Promise<string> | undefined;

/** A copy of a home that really went through setup, which happens once per build. */
export async function setUpHome(): Promise<string> {
  templateOnce ??= ensureTemplate();
  const template = await templateOnce;
  const home = freshHome();
  copyTree(template, home);
  return home;
}

async function ensureTemplate() {
  const templates = join(DIST, "set-up-home");
  const template = join(templates, `${builtStamp("host")}-${builtStamp("resources")}`);
  // Test files run in processes side by side: one makes the template, and the others wait.
  const isOurTurn = () => claimInstanceLock(templates, () => {}).owned;
  // Looks for the template before claiming, so the lock is taken only while there is none. The
  // limit exceeds the 120,000 that runSetup allows for setup.
  await until("the set-up home", () => existsSync(template) || isOurTurn(), 170_000);
  // The template may have appeared between the look and the claim.
  if (existsSync(template)) return template;
  for (const stale of readdirSync(templates, { withFileTypes: true })) {
    if (stale.isDirectory()) rmSync(join(templates, stale.name), { recursive: true });
  }
  await runSetup(`${template}.partial`);
  // Renamed only when complete, since other processes take the bare existence of this name as
  // ready.
  renameSync(`${template}.partial`, template);
  return template;
}

async function runSetup(destination: string) {
  const application = new Application(freshHome());
  try {
    const { api } = await application.start();
    await api.post("/api/onboarding/start");
    await until(
      "setup to end",
      async () => {
        const status = await api.get<OnboardingStatus>("/api/onboarding");
        if (status.phase === "failed") throw new Error(`Setup failed: ${status.error}`);
        return status.completed;
      },
      120_000,
    );
    // Quits before copying, so that the files are no longer being written.
    await application.quit();
    rmSync(join(application.userData, "logs"), { recursive: true });
    copyTree(application.home, destination);
  } finally {
    await application.dispose();
  }
}

/** Keeps hard links, on which the model store rests. */
function copyTree(from: string, to: string, copiesByInode = new Map<bigint, string>()) {
  // As bigint, because an inode number may exceed what a double holds exactly, and copiesByInode
  // relies on exact matches.
  const stats = lstatSync(from, { bigint: true });
  const twin = copiesByInode.get(stats.ino);
  if (stats.isDirectory()) {
    mkdirSync(to, { recursive: true, mode: Number(stats.mode) });
    for (const name of readdirSync(from)) copyTree(join(from, name), join(to, name), copiesByInode);
  } else if (stats.isSymbolicLink()) symlinkSync(readlinkSync(from), to);
  else if (twin) linkSync(twin, to);
  else if (stats.isFile()) {
    copyFileSync(from, to);
    copiesByInode.set(stats.ino, to);
  }
}
