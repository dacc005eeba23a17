import { chmodSync, renameSync, statSync, symlinkSync, truncateSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { processStartTime } from "../frame/process-groups";
import { connectMcpBridge } from "./bridge";
import { lastLaunch, rememberLaunch } from "./desktop-launch";
import { type McpRuntimeRecord, writeRuntime } from "./runtime-record";
import { SocketListener } from "./socket-listener";

/** A runtime directory whose record names this very process and a socket that listens. */
async function meetingPlace(changes: object = {}) {
  const listener = new SocketListener();
  await listener.listen(() => {});
  onTestFinished(() => listener.close());
  const directory = join(temporaryFolder(), "mcp");
  const socketPath = listener.path ?? "";
  const record: McpRuntimeRecord = {
    version: 1,
    pid: process.pid,
    startedAt: processStartTime(process.pid),
    instanceId: "one",
    enabled: true,
    socketPath,
  };
  writeRuntime(directory, { ...record, ...changes });

  const launch = vi.fn(async () => writeRuntime(directory, record));
  const connect = async (timeoutMs?: number) => {
    const { socket } = await connectMcpBridge({
      directory,
      launch,
      signal: new AbortController().signal,
      timeoutMs,
    });
    socket.destroy();
  };
  return {
    directory,
    file: join(directory, "runtime.json"),
    socketPath,
    listener,
    launch,
    connect,
  };
}

it.each([
  { record: "of the running application", changes: {}, launches: 0 },
  { record: "whose process is gone", changes: { pid: 2 ** 22 + 1 }, launches: 1 },
  { record: "whose pid is now somebody else's", changes: { pid: process.ppid }, launches: 1 },
  { record: "without a start time", changes: { startedAt: undefined }, launches: 1 },
  { record: "that contradicts itself", changes: { socketPath: null }, launches: 1 },
  { record: "that names no process", changes: { pid: 0 }, launches: 1 },
  { record: "that is too long", changes: { padding: "x".repeat(4096) }, launches: 1 },
])("connects with a record $record, after $launches launches", async ({ changes, launches }) => {
  const { connect, launch } = await meetingPlace(changes);
  await connect();
  expect(launch).toHaveBeenCalledTimes(launches);
});

it.each([
  [
    { enabled: false, socketPath: null },
    "Enable MCP in Tolmira Settings, then try the tool again.",
  ],
  [{ socketPath: join(tmpdir(), "elsewhere/mcp.sock") }, "Invalid MCP socket location"],
  [{ socketPath: "/elsewhere/tlm-mcp-1/mcp.sock" }, "Copy the MCP configuration"],
])("refuses record %#", async (changes, message) => {
  await expect((await meetingPlace(changes)).connect()).rejects.toThrow(message);
});

type Place = Awaited<ReturnType<typeof meetingPlace>>;

it.each<[string, (place: Place) => void]>([
  ["a file open to others", ({ file }) => chmodSync(file, 0o640)],
  ["half a file", ({ file }) => truncateSync(file, 9)],
  [
    "a link",
    ({ file }) => {
      renameSync(file, `${file}.real`);
      symlinkSync(`${file}.real`, file);
    },
  ],
])("takes no word from %s, and launches the application", async (_what, tamper) => {
  const place = await meetingPlace();
  tamper(place);
  await place.connect();
  expect(place.launch).toHaveBeenCalledOnce();
});

it("closes its own folder to others, but trusts no socket that was open to them", async () => {
  const { directory, socketPath, connect } = await meetingPlace();
  chmodSync(directory, 0o755);
  await connect();
  expect(statSync(directory).mode & 0o777).toBe(0o700);

  chmodSync(socketPath, 0o660);
  await expect(connect()).rejects.toThrow("Invalid MCP socket permissions");
});

it("waits for a running application that doesn't listen, without launching another", async () => {
  const { connect, launch, listener } = await meetingPlace();
  listener.close();
  await expect(connect(250)).rejects.toThrow("Tolmira did not become ready.");
  expect(launch).not.toHaveBeenCalled();
});

it("launches the application as it last ran, without its secrets or its debugging port", () => {
  const directory = join(temporaryFolder(), "mcp");
  const helper = {
    argv: ["--mcp-stdio", "--user-data-dir=/named"],
    env: { HOME: "/home/mira", PATH: "/nowhere", DISPLAY: ":1", NODE_OPTIONS: "--inspect" },
  };
  expect(lastLaunch(directory, helper).switches).toEqual(["--user-data-dir=/named"]);

  rememberLaunch(directory, "/data", {
    argv: ["--user-data-dir=../data", "--headless", "--remote-debugging-port=9222"],
    env: { PATH: "/usr/bin", DISPLAY: ":0", XAUTHORITY: "/auth", TOLMIRA_ANALYTICS_KEY: "secret" },
  });
  expect(lastLaunch(directory, helper)).toEqual({
    switches: ["--user-data-dir=/data", "--headless"],
    env: { HOME: "/home/mira", PATH: "/usr/bin", DISPLAY: ":1", XAUTHORITY: "/auth" },
  });
});
