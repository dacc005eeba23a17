/*
 * Tries the isolated profile on real temporary folders: what it creates, which folders and paths
 * it refuses, and how it names sockets. The chosen profile is state of the loaded modules, so the
 * tests reach the functions through `profile`, which is imported afresh before each of them.
 */
import { chmodSync, mkdirSync, readdirSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";

let profile: typeof import("./isolated-profile");
let repository: string;
let root: string;

beforeEach(async () => {
  // A process chooses its profile once, so each test loads the modules anew.
  vi.resetModules();
  profile = await import("./isolated-profile");
  // Has to be a resolved path: the profile compares and returns real paths, and the expectations
  // below are built from this one.
  repository = temporaryFolder();
  root = join(repository, ".tolmira-onboarding-test");
});

it("changes nothing outside a profile", () => {
  profile.assertOnboardingTestStoragePath("anywhere");
  expect(profile.onboardingTestSocketPath()).toBeNull();
  expect(profile.onboardingTestRuntimeEnvironment()).toEqual({});
});

it("makes the test profile on first use, and keeps everything inside it", () => {
  profile.prepareOnboardingTestRoot(repository);
  expect(profile.initializeOnboardingTestProfile(root, repository, false)).toEqual({
    userData: join(root, "user-data"),
    downloads: join(root, "downloads"),
  });
  // The empty name stands for the root itself. The mask 0o077 covers all rights of the group and
  // of others, so 0o700 passes and 0o750 would leave 0o050.
  for (const name of ["", ...readdirSync(root)])
    expect(statSync(join(root, name)).mode & 0o077).toBe(0);
  for (const path of Object.values(profile.onboardingTestRuntimeEnvironment())) {
    profile.assertOnboardingTestStoragePath(path);
  }

  symlinkSync(repository, join(root, "storage", "way-out"));
  // In turn: the folder around the profile, a relative path, and a path that starts inside but
  // leaves through the link.
  for (const path of [repository, "storage", join(root, "storage", "way-out", "x")]) {
    expect(() => profile.assertOnboardingTestStoragePath(path)).toThrow(
      `Choose a folder inside the onboarding test area: ${root}`,
    );
  }
});

it.each<[string, () => unknown]>([
  [
    "must be a private, owned directory",
    () => chmodSync(profile.prepareOnboardingTestRoot(repository), 0o750),
  ],
  ["must be a private, owned directory", () => symlinkSync(temporaryFolder(), root)],
  ["ENOENT", () => mkdirSync(root, { mode: 0o700 })],
  [
    "The onboarding test profile marker is invalid.",
    () => {
      profile.prepareOnboardingTestRoot(repository);
      // Differs from the real marker only in the missing line break at the end, which shows that
      // the comparison is exact.
      writeFileSync(join(root, ".onboarding-profile"), "Tolmira isolated onboarding test v1");
    },
  ],
])("adopts no folder that it hasn't made itself (%#)", (message, tamper) => {
  // The root exists from here on, so `mkdirSync` fails with EEXIST and no marker is written. The
  // bare folder therefore fails with ENOENT, when its marker is looked up.
  tamper();
  expect(() => profile.initializeOnboardingTestProfile(root, repository, false)).toThrow(message);
});

it("refuses a packaged application, another place, and the user's home", () => {
  expect(() => profile.initializeOnboardingTestProfile(root, repository, true)).toThrow(
    "available only in development",
  );
  expect(() => profile.initializeOnboardingTestProfile(repository, repository, false)).toThrow(
    "Unexpected onboarding test location.",
  );
  expect(() => profile.initializeAutomatedTestProfile(homedir())).toThrow(
    "distinct from the user home",
  );
});

it("names a new socket each time", () => {
  profile.initializeAutomatedTestProfile(repository);
  const socket = profile.onboardingTestSocketPath();
  // Eight random bytes are 64 bits, which at 6 bits a character take 11 characters of base64url.
  expect(socket?.slice(repository.length)).toMatch(/^\/s\/[\w-]{11}\.sock$/);
  expect(profile.onboardingTestSocketPath()).not.toBe(socket);
});

it("refuses a socket path that the system would cut short", () => {
  // The slash and the 80 letters make 81 bytes, and `/s/`, 11 characters and `.sock` another 19.
  // That is 100 already, so any repository path in front exceeds the limit of 100.
  const deep = join(repository, "x".repeat(80));
  mkdirSync(deep, { mode: 0o700 });
  profile.initializeAutomatedTestProfile(deep);
  expect(profile.onboardingTestSocketPath).toThrow("The checkout path is too long");
});
