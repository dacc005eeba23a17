import { timingSafeEqual } from "node:crypto";
import { rmSync } from "node:fs";
import { createServer, type IncomingMessage } from "node:http";
import { json } from "node:stream/consumers";
import { JobRunner } from "./job-runner";
import { readScript } from "./script";
import { type Bootstrap, Refusal, type Submission } from "./wire";

const CAPABILITIES = ["stable-audio", "qwen", "serial-jobs", "hard-cancel", "offline-models"];
const HOST_CHECK_PERIOD_MS = 100;

export function serve(socketPath: string, bootstrap: Bootstrap) {
  if (readScript().server === "die") process.exit(3);
  const { instanceId, parentPid, appVersion } = bootstrap;
  const identity = { instanceId, pid: process.pid };
  const runner = new JobRunner(bootstrap);
  let isShuttingDown = false;

  async function shutDown() {
    if (isShuttingDown) return;
    isShuttingDown = true;
    await runner.endWorker();
    rmSync(socketPath, { force: true });
    process.exit(0);
  }

  async function answer(request: IncomingMessage): Promise<object> {
    if (!carriesToken(request, bootstrap.authToken)) {
      throw new Refusal(401, "unauthorized", "The request does not carry this launch's token.");
    }
    const route = `${request.method} ${request.url}`;
    const [, readId] = /^GET \/v1\/jobs\/([^/]+)$/.exec(route) ?? [];
    if (readId) return runner.job(decodeURIComponent(readId));
    const [, cancelId] = /^POST \/v1\/jobs\/([^/]+)\/cancel$/.exec(route) ?? [];
    if (cancelId) return runner.cancel(decodeURIComponent(cancelId));

    switch (route) {
      case "GET /v1/handshake": {
        const sidecarVersion = readScript().server === "wrong-version" ? "0.0.0" : appVersion;
        return {
          ...identity,
          parentPid,
          protocolVersion: 2,
          sidecarVersion,
          capabilities: CAPABILITIES,
        };
      }
      case "GET /v1/health": {
        const status = isShuttingDown ? "shutting-down" : "ok";
        return { ...identity, status, uptimeSeconds: process.uptime(), ...runner.health() };
      }
      case "POST /v1/jobs":
        if (isShuttingDown)
          throw new Refusal(503, "shutting_down", "The sidecar is shutting down.");
        return runner.submit((await json(request)) as Submission);
      case "POST /v1/unload":
        await runner.endWorker();
        return {};
      case "POST /v1/shutdown":
        // After the answer has left.
        setTimeout(shutDown, 10);
        return {};
      default:
        throw new Refusal(404, "not_found", "There is no such route.");
    }
  }

  createServer(async (request, response) => {
    const { server: mood } = readScript();
    if (mood === "silent") return;
    if (mood === "nonsense") return void response.end("<nonsense>");
    const body = await answer(request).catch((error: Error) => {
      const { status, code } =
        error instanceof Refusal ? error : { status: 422, code: "invalid_request" };
      response.statusCode = status;
      return { detail: { code, message: error.message } };
    });
    response.setHeader("Content-Type", "application/json").end(JSON.stringify(body));
  }).listen(socketPath);

  process.on("SIGTERM", shutDown).on("SIGINT", shutDown);
  // A killed host says no goodbye.
  setInterval(() => process.ppid !== parentPid && shutDown(), HOST_CHECK_PERIOD_MS);
}

function carriesToken(request: IncomingMessage, authToken: string) {
  const given = Buffer.from(String(request.headers["x-tolmira-sidecar-auth"]));
  const expected = Buffer.from(authToken);
  return given.length === expected.length && timingSafeEqual(given, expected);
}
