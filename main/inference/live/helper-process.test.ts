/*
 * Runs the helper runtime against real processes and looks at what is left of them in the process
 * group and on disk. Most tests bring a helper through its handshake with `ready`, then kill it,
 * refuse it or tamper with its files, and check how `terminate` and later requests cope. Short
 * timings are passed in where a test has to run into a limit.
 */
import { existsSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { expect, it, vi } from "vitest";
import { DEFAULT_LIVE_CONTROLS } from "../../../shared/instruments/live-controls";
import { probeProcessGroup } from "../../frame/process-groups";
import type { LiveHelperRuntime } from "./helper-process";
import { requestHelper } from "./helper-protocol";
import { helperControls } from "./session-record";
import { realHelper } from "./testing/real-helper";
import { JAM_START } from "./testing/requests";

const PATIENT = { timeout: 30_000 };

async function ready(helper: LiveHelperRuntime) {
  await helper.waitForHandshake(() => {});
  // The runtime lists the socket path and the PID path last in its secrets, in this order.
  const [socketPath = "", pidPath = ""] = helper.secrets.paths.slice(-2);
  const start = {
    ...JAM_START,
    sessionId: "s",
    modelPath: process.execPath,
    controls: helperControls(DEFAULT_LIVE_CONTROLS),
  };
  return {
    helper,
    socketPath,
    start: () => helper.request("start", start),
    // The group's state comes first, then those of the two files that still exist: three entries
    // before the end, just "exited" after it.
    remains: () => [probeProcessGroup(helper.pid), ...[socketPath, pidPath].filter(existsSync)],
  };
}

it.each(["alive", "killed"])(
  "ends a stubborn helper's whole group while its leader is %s",
  async (leader) => {
    const { helper, remains } = await ready(
      realHelper({ stubborn: true }, { graceMs: 1500, exitConfirmationMs: 20_000 })(),
    );
    if (leader === "killed") {
      process.kill(helper.pid, "SIGKILL");
      // With the leader gone, an "alive" group below means that something it started lives on.
      await helper.exited;
    }
    expect(remains()).toHaveLength(3);
    expect(remains()[0]).toBe("alive");
    // Calls made during one termination share its promise.
    expect(helper.terminate()).toBe(helper.terminate());
    await helper.terminate();
    expect(remains()).toEqual(["exited"]);
  },
);

it("lets one helper of a home play, until it dies, and only for the holder of its token", async () => {
  const launch = realHelper();
  const [first, second] = await Promise.all([ready(launch()), ready(launch())]);
  await first.start();
  await expect(second.start()).rejects.toMatchObject({ code: "live_session_busy" });
  await expect(first.helper.request("reset", { sessionId: "other" })).rejects.toMatchObject({
    code: "session_mismatch",
  });
  // It knows the right socket and lacks only the token.
  const stranger = {
    socketPath: first.socketPath,
    authToken: "guess",
    pendingRequestAborts: new Set<() => void>(),
  };
  await expect(requestHelper(stranger, "status")).rejects.toMatchObject({ code: "unauthorized" });

  process.kill(first.helper.pid, "SIGKILL");
  await first.helper.exited;
  // The earlier refusal did the second helper no harm: the same request now succeeds.
  expect(await second.start()).toEqual({ sessionId: "s", status: "running" });
});

it("gives up on a silent helper at the deadline, or as soon as nobody wants it", async () => {
  const silent = { rules: [{ stall: true }] };
  // The default pause of 200 ms outlasts the 100 ms for start-up, so the first failed attempt is
  // also the last.
  const late = realHelper(silent, { startupMs: 100, handshakeMs: 50 })();
  await expect(late.waitForHandshake(() => {})).rejects.toThrow("did not become ready");

  const unwanted = realHelper(silent, { startupMs: 600_000, handshakeMs: 600_000 })();
  const assertWanted = vi.fn();
  const waiting = unwanted.waitForHandshake(assertWanted);
  await vi.waitUntil(() => existsSync(unwanted.secrets.paths.at(-2) ?? ""), PATIENT);
  // From now on the next check throws. Aborting the request in flight brings that check about at
  // once instead of after 600 seconds.
  assertWanted.mockImplementation(() => {
    throw new Error("Closing");
  });
  unwanted.abortRequests();
  await expect(waiting).rejects.toThrow("Closing");
});

it("survives a program that can't be started", () => {
  // The folder exists, so it is the missing command that fails.
  expect(() => realHelper()({ command: "/no/such/helper", cwd: homedir() })).toThrow("has no PID");
});

it("removes no stranger's file from the socket's place, and can be asked again", async () => {
  const { helper, socketPath, remains } = await ready(realHelper()());
  process.kill(helper.pid, "SIGKILL");
  // A plain file now lies where the socket was. Its removal is refused, and the PID file, which
  // comes after it, stays for the second call.
  rmSync(socketPath);
  writeFileSync(socketPath, "");
  await expect(helper.terminate()).rejects.toThrow(
    "Refusing to remove an unsafe Magenta live socket",
  );
  rmSync(socketPath);
  await helper.terminate();
  expect(remains()).toEqual(["exited"]);
});
