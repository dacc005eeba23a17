import { spawn } from "node:child_process";
import { once } from "node:events";
import { expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { claimInstanceLock } from "./single-instance";

const claimedBefore = (folder: string) => {
  const lock = claimInstanceLock(folder, expect.unreachable);
  return lock.owned ? expect.unreachable() : lock;
};

it("tells the owner of a second launch", async () => {
  const folder = temporaryFolder();
  const onSecondLaunch = vi.fn();
  expect(claimInstanceLock(folder, onSecondLaunch).owned).toBe(true);
  expect(await claimedBefore(folder).tellOwner()).toBe(true);
  expect(onSecondLaunch).toHaveBeenCalledOnce();
});

// macOS may end the connection as if it had been heard.
it.runIf(process.platform === "linux")("knows when the owner has ended unheard", async () => {
  const folder = temporaryFolder();
  const script = `
    import { writeSync } from "node:fs";
    import { claimInstanceLock } from ${JSON.stringify(new URL("single-instance.ts", import.meta.url))};
    claimInstanceLock(${JSON.stringify(folder)}, () => {});
    writeSync(1, "claimed");
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
  `;
  const args = ["--import", "tsx", "--input-type=module", "--eval", script];
  const owner = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  onTestFinished(() => void owner.kill("SIGKILL"));
  await once(owner.stdout, "data");
  const told = claimedBefore(folder).tellOwner();
  owner.kill("SIGKILL");
  expect(await told).toBe(false);
});
