/*
 * Drives a real supervisor against a sidecar program that is bundled once and run as a child
 * process, so signals, sockets, PID files and timeouts are genuine. Tests call supervise for a
 * folder of their own and a supervisor with short timings, then steer the sidecar through a script
 * that tell can replace while the process runs. They judge by the supervisor's public calls and by
 * what remains on disk and in the process table, polling where state changes in the background.
 */
import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { buildSync } from "esbuild";
import { beforeAll, expect, it, onTestFinished } from "vitest";
import type { SidecarScript } from "../../../platform/sidecar/script";
import { scriptSidecar } from "../../../tests/rig/sidecar-script";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { ModelStorageUnavailableError } from "../../models/storage-root";
import { releaseLiveInference, reserveLiveInference } from "../inference-lease";
import { SidecarSupervisor } from "./supervisor";

const PATIENT = { timeout: 20_000 };
const program = join(process.env.HOME ?? "", "sidecar.mjs");

beforeAll(() => {
  buildSync({
    entryPoints: ["platform/sidecar/main.ts"],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
  });
});

/** A supervisor of the real stand-in, whose files all lie in one folder. */
function supervise(script: SidecarScript = {}, timing = {}, command = process.execPath) {
  const folder = temporaryFolder();
  const sockets = join(folder, "s");
  const model = join(folder, "model");
  for (const path of [sockets, model]) mkdirSync(path, { mode: 0o700 });
  const tell = (next: SidecarScript) => scriptSidecar({ userData: folder }, next);
  tell(script);
  const sidecar = new SidecarSupervisor({
    // Called anew for each attempt, so a replacement gets a fresh socket name. Eight characters of
    // the UUID keep the path short, since the system limits socket paths to about a hundred bytes.
    plan: () => ({
      command,
      leadingArgs: [program],
      cwd: join(folder, "sidecar-runtime"),
      socketPath: join(sockets, `${randomUUID().slice(0, 8)}.sock`),
      modelsRoot: folder,
      libraryRoot: folder,
    }),
    timing: {
      startBackoffMs: [0, 1, 1],
      handshakePauseMs: 20,
      handshakeTimeoutMs: 10_000,
      unloadMs: 500,
      shutdownMs: 500,
      ...timing,
    },
  });
  // Runs after a failed test too, so its sidecar is still told to stop.
  onTestFinished(sidecar.stopSidecar);

  const outputPath = join(folder, "take.partial");
  const submit = (jobId: string) =>
    sidecar.submitSidecarJob({
      jobId,
      kind: "stable-audio",
      modelId: "small",
      payload: {
        prompt: "bells",
        outputPath,
        weightsPath: model,
        seconds: 1,
        steps: 8,
        seed: 7,
        cfg: 1,
        negativePrompt: null,
        a2aAudioPath: null,
        sigmaMax: 1,
      },
    });
  // Waiting for progress 0.3 ensures that the worker is busy with the stalled job before its PID
  // is read.
  async function startStalledWorker() {
    tell({ jobs: [{ stall: true }] });
    await sidecar.startSidecar();
    await submit("stalled");
    await expect
      .poll(async () => (await sidecar.getSidecarJob("stalled")).progress, PATIENT)
      .toBe(0.3);
    return (await sidecar.getVerifiedSidecarHealth()).workerPid as number;
  }
  const state = () => sidecar.getSidecarStatus().state;
  return { sidecar, tell, submit, startStalledWorker, state, outputPath, sockets };
}

it("runs a job, starts nothing twice, and leaves no file or process behind", async () => {
  const { sidecar, submit, outputPath, sockets, state } = supervise();
  await sidecar.startSidecar();
  const { pid } = sidecar.getSidecarStatus();
  // The slash checks that a job ID is escaped into one path segment: a/b becomes a%2Fb.
  await submit("a/b");
  // A start while the job is under way merely verifies the ready sidecar; the unchanged pid below
  // shows that nothing was replaced.
  await sidecar.startSidecar();
  await expect
    .poll(async () => (await sidecar.getSidecarJob("a/b")).status, PATIENT)
    .toBe("completed");

  expect((await sidecar.getSidecarJob("a/b")).result).toEqual({
    outputPath,
    seed: 7,
    bytes: statSync(outputPath).size,
  });
  const health = await sidecar.getVerifiedSidecarHealth({ requireAccepting: true });
  expect(health).toMatchObject({ pid, models: { stableAudio: { loaded: true } } });
  await expect(sidecar.getSidecarJob("other")).rejects.toMatchObject({
    status: 404,
    code: "job_not_found",
  });

  await sidecar.stopSidecar();
  expect([state(), readdirSync(sockets)]).toEqual(["stopped", []]);
  // Signal 0 delivers nothing and merely asks whether the process exists; ESRCH means it does not.
  expect(() => process.kill(health.workerPid as number, 0)).toThrow("ESRCH");
});

it("cancels a job by ending its worker, and takes the next", async () => {
  const { sidecar, startStalledWorker, outputPath } = supervise();
  await startStalledWorker();
  await expect(sidecar.getVerifiedSidecarHealth({ requireAccepting: true })).rejects.toThrow(
    "not accepting",
  );
  expect((await sidecar.cancelSidecarJob("stalled")).status).toBe("cancelled");
  expect(await sidecar.getVerifiedSidecarHealth()).toMatchObject({
    workerPid: null,
    acceptingJob: true,
    models: { stableAudio: { loaded: false } },
  });
  expect(existsSync(outputPath)).toBe(false);
});

it("ends the hung worker of a killed sidecar, and restarts only when asked", async () => {
  const { sidecar, startStalledWorker, sockets, state } = supervise({}, { exitGraceMs: 1500 });
  // A stopped process handles no ordinary signal, and SIGKILL leaves the sidecar no chance to
  // clean up, so ending the worker falls to the supervisor.
  process.kill(await startStalledWorker(), "SIGSTOP");
  process.kill(sidecar.getSidecarStatus().pid as number, "SIGKILL");

  // State turns failed as soon as the exit is noticed, but pid turns null only after termination
  // has succeeded, so polling the pid waits for the teardown too.
  await expect.poll(() => sidecar.getSidecarStatus().pid, PATIENT).toBeNull();
  expect([state(), readdirSync(sockets)]).toEqual(["failed", []]);
  expect(sidecar.getSidecarStatus().lastError).toBe(
    "Inference sidecar exited code=null signal=SIGKILL",
  );
  await sidecar.startSidecar();
  expect(sidecar.getSidecarStatus()).toMatchObject({ state: "ready", lastError: null });
});

it("replaces a sidecar that no longer proves itself, and a sound one at a retry", async () => {
  const { sidecar, sockets } = supervise({}, { handshakeTimeoutMs: 1000, exitGraceMs: 1000 });
  const pidAfter = async (start: Promise<void>) => {
    await start;
    return sidecar.getSidecarStatus().pid as number;
  };
  const frozen = await pidAfter(sidecar.startSidecar());
  // A frozen process exists but answers nothing: verification runs into the 1000 ms handshake
  // timeout, and the second start replaces it.
  process.kill(frozen, "SIGSTOP");
  const second = await pidAfter(sidecar.startSidecar());
  const third = await pidAfter(sidecar.retrySidecar());

  for (const pid of [frozen, second]) expect(() => process.kill(pid, 0)).toThrow("ESRCH");
  expect((await sidecar.getVerifiedSidecarHealth()).pid).toBe(third);
  expect(readdirSync(sockets)).toHaveLength(1);
});

it("opens the circuit after a start that keeps dying, until an explicit retry", async () => {
  const { sidecar, tell, state } = supervise({ server: "die" });
  // Backoffs of 0, 1 and 1 ms give three attempts, each recorded as a crash, which reaches the
  // limit within this one call.
  await expect(sidecar.startSidecar()).rejects.toThrow(
    "Sidecar exited during startup code=3 signal=null",
  );
  tell({});
  // The script no longer makes the sidecar die, so this refusal comes from the remembered crashes
  // alone.
  await expect(sidecar.startSidecar()).rejects.toThrow("crash circuit is open");
  await sidecar.retrySidecar();
  expect(state()).toBe("ready");
});

it("takes no drive that is away for a crash", async () => {
  const sidecar = new SidecarSupervisor({
    plan() {
      throw new ModelStorageUnavailableError("/Drive");
    },
    timing: { startBackoffMs: [0, 1, 1] },
  });
  // Two starts make six attempts. Had the first three counted as crashes, the second start would
  // report the open circuit and not the drive.
  for (const _ of [1, 2]) await expect(sidecar.startSidecar()).rejects.toThrow("/Drive");
});

it.each([
  { server: "wrong-version", message: "did not become ready: Sidecar version mismatch" },
  { server: "nonsense", message: "did not become ready: Sidecar returned invalid JSON" },
  { command: "/no/such/program", message: "Failed to spawn inference sidecar: " },
] as const)(
  "fails a start with “$message”",
  async ({ server, command, message }: { message: string; command?: string } & SidecarScript) => {
    // Wrong answers are asked for again until the startup deadline, hence the shorter 4000 ms and
    // a single attempt. An undefined command falls back to Node's own path.
    const { sidecar } = supervise(
      { server },
      { startupTimeoutMs: 4000, startBackoffMs: [0] },
      command,
    );
    await expect(sidecar.startSidecar()).rejects.toThrow(message);
    expect(sidecar.getSidecarStatus()).toMatchObject({ state: "failed", pid: null });
  },
);

it.each(["stopSidecar", "cancelSidecarStart"] as const)(
  "gives up a silent start at %s",
  async (interrupt) => {
    const { sidecar, state } = supervise({ server: "silent" }, { handshakeTimeoutMs: 50 });
    const start = expect(sidecar.startSidecar()).rejects.toThrow("Sidecar startup cancelled");
    await expect.poll(state).toBe("starting");
    // A stop waits in the queue behind the start it cancels, while cancelSidecarStart merely sets
    // a flag; either way the start gives up at its next checkpoint.
    await Promise.all([sidecar[interrupt](), start]);
    expect(sidecar.getSidecarStatus()).toMatchObject({ state: "stopped", pid: null });
  },
);

it("ends a sidecar that has fallen silent", async () => {
  const { sidecar, tell } = supervise({}, { healthIntervalMs: 100, healthTimeoutMs: 50 });
  await sidecar.startSidecar();
  // The script changes under a running sidecar, and two probes in a row must then fail before it
  // is torn down.
  tell({ server: "silent" });
  await expect.poll(sidecar.getSidecarStatus, PATIENT).toMatchObject({
    state: "failed",
    pid: null,
    lastError: "Sidecar health failed: Sidecar /v1/health timed out",
  });
});

it("keeps the worker's PID file young, or the system would clean it away", async () => {
  const { sidecar, sockets } = supervise({}, { healthIntervalMs: 50 });
  await sidecar.startSidecar();
  // A one-element array turns into its element as a string, so the socket's name yields the PID
  // file's: x.sock becomes x.worker.pid.
  const pidFile = join(sockets, String(readdirSync(sockets)).replace(".sock", ".worker.pid"));
  writeFileSync(pidFile, "");
  utimesSync(pidFile, 0, 0);
  await expect.poll(() => statSync(pidFile).mtimeMs, PATIENT).toBeGreaterThan(0);
  // An empty file is no valid PID record, and the stop after the test would refuse because of it.
  rmSync(pidFile);
});

it("refuses to stop rather than signal a stranger or trust a foreign PID file", async () => {
  const { sidecar, sockets, state } = supervise();
  await sidecar.startSidecar();
  const { instanceId, pid: parentPid } = await sidecar.getVerifiedSidecarHealth();
  const stranger = spawn("sleep", ["60"], { detached: true });
  onTestFinished(() => void stranger.kill());
  const pidFile = join(sockets, String(readdirSync(sockets)).replace(".sock", ".worker.pid"));

  // In turn: a file that others may read, a PID below the minimum of 2, another launch's identity,
  // and a well-formed record naming a process that is not this sidecar's worker.
  for (const [content, mode, message] of [
    [{ pid: stranger.pid }, 0o644, `Unsafe sidecar worker PID file: ${pidFile}`],
    [{ pid: 1 }, 0o600, "Invalid sidecar worker PID"],
    [{ pid: stranger.pid, instanceId: "other" }, 0o600, "Invalid sidecar worker PID"],
    [
      { pid: stranger.pid },
      0o600,
      `Refusing to abandon live, unverified inference worker pid=${stranger.pid}`,
    ],
  ] as const) {
    writeFileSync(pidFile, JSON.stringify({ instanceId, parentPid, ...content }), { mode });
    await expect(sidecar.stopSidecar()).rejects.toThrow(message);
    // The mode given to writeFileSync counts only when it creates the file, so the old one has to
    // go first.
    rmSync(pidFile);
  }
  // A refused stop keeps the runtime, so the next stop can succeed once the file is gone. A null
  // signalCode shows that no signal has ended the stranger.
  expect([state(), stranger.signalCode]).toEqual(["failed", null]);
  await sidecar.stopSidecar();
  expect(state()).toBe("stopped");
});

it("starts nothing while a live session has the machine", async () => {
  const { sidecar, state } = supervise();
  reserveLiveInference();
  onTestFinished(releaseLiveInference);
  await expect(sidecar.startSidecar()).rejects.toMatchObject({ code: "live_inference_busy" });
  expect(state()).toBe("stopped");
});
