/*
 * Checks the pieces around the socket on their own: the JSON request, the parsing and validation
 * of answers, the child's environment and its private folder. Requests go to throwaway HTTP
 * servers on a Unix socket, while the parsers get plain objects. Those tables spread one change
 * over a valid object, so that a refusal can be blamed on that change.
 */
import { once } from "node:events";
import { symlinkSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import {
  parseHandshake,
  parseSidecarJob,
  validateHandshake,
  validateRuntimeHealth,
} from "./answers";
import { ensurePrivateRuntimeDirectory, sanitizedSidecarEnvironment } from "./launch-plan";
import { REQUIRED_CAPABILITIES } from "./protocol";
import { requestJson } from "./request-json";

// Each row gives the server's behaviour and the part of the error that must match. The oversized
// answer is one byte over 5 MiB, that is 5,242,881 bytes.
it.each<[string, (response: ServerResponse) => void, object]>([
  [
    "an empty refusal",
    (response) => response.writeHead(503).end(),
    { status: 503, code: null, message: "HTTP 503" },
  ],
  [
    "a refusal in words",
    (response) => response.writeHead(409).end('{"detail":"Busy","code":"busy"}'),
    { code: "busy", message: "Busy" },
  ],
  [
    "a refusal that is no JSON",
    (response) => response.writeHead(500).end("Oops"),
    { message: "Sidecar returned invalid JSON for /v1/x" },
  ],
  [
    "an endless answer",
    (response) => response.end(Buffer.alloc(5 * 1024 * 1024 + 1, " ")),
    { message: "Sidecar response exceeded size limit" },
  ],
  [
    "an answer that trickles",
    (response) => {
      // A byte every 10 ms keeps the connection from falling idle, so a timeout that merely
      // watched for silence would not end this request.
      const trickle = setInterval(() => response.write(" "), 10);
      response.on("close", () => clearInterval(trickle));
    },
    { message: "Sidecar /v1/x timed out" },
  ],
  [
    "an answer cut off",
    (response) => response.write("{", () => response.destroy()),
    { message: "Sidecar response was interrupted for /v1/x" },
  ],
])("fails on %s", async (_name, answer, failure) => {
  const socketPath = join(temporaryFolder(), "s.sock");
  const server = createServer((_request, response) => answer(response)).listen(socketPath);
  onTestFinished(() => void server.close());
  await once(server, "listening");
  await expect(requestJson({ socketPath, authToken: "t" }, "/v1/x")).rejects.toMatchObject(failure);
});

it.each([
  [{ protocolVersion: 2.5 }, "handshake has invalid protocolVersion"],
  [{ protocolVersion: 3 }, "protocol mismatch: expected 2, got 3"],
  [{ instanceId: "earlier" }, "instance identity mismatch"],
  [{ pid: 43 }, "Sidecar PID mismatch"],
  [{ parentPid: 8 }, "parent PID mismatch"],
  [{ capabilities: REQUIRED_CAPABILITIES.slice(0, -1) }, "required capability: offline-models"],
])("refuses a handshake with %j", (change, message) => {
  // The change comes last in the spread below and so wins: with pid 43 the answer disagrees with
  // the expected childPid 42.
  const launch = { instanceId: "launch", parentPid: 7 };
  const handshake = {
    ...launch,
    protocolVersion: 2,
    sidecarVersion: "1.0.0",
    pid: 42,
    capabilities: REQUIRED_CAPABILITIES,
    ...change,
  };
  const expected = { ...launch, childPid: 42, appVersion: "1.0.0" };
  expect(() => validateHandshake(parseHandshake(handshake), expected)).toThrow(message);
});

const runtime = { instanceId: "launch", pid: 42 };
/**
 * Nothing is loaded and the lists are empty, which is consistent; the row that sets t5Loaded
 * beside a false loaded breaks that.
 */
const stableAudio = {
  persistent: true,
  loaded: false,
  t5Loaded: false,
  conditionerModelIds: [],
  ditEntries: [],
  decoderIds: [],
  encoderIds: [],
  latentEntries: 0,
};
const models = { stableAudio, qwen: { loaded: false, modelId: null } };
const health = {
  ...runtime,
  status: "ok",
  uptimeSeconds: 1,
  activeJobId: null,
  workerPid: null,
  acceptingJob: true,
  models,
};

// A null workerPid is valid and means no worker, whereas undefined counts as a missing field.
it.each([
  [{ workerPid: undefined }, "has invalid workerPid"],
  [{ models: { ...models, stableAudio: { ...stableAudio, t5Loaded: true } } }, "contradictory"],
  [{ models: { ...models, qwen: { loaded: false, modelId: "" } } }, "invalid Qwen cache state"],
  [{ status: "shutting-down" }, "identity or readiness mismatch"],
  [{ pid: 43 }, "identity or readiness mismatch"],
])("refuses health with %j", (change, message) => {
  expect(() => validateRuntimeHealth(runtime, { ...health, ...change })).toThrow(message);
});

it.each([{ progress: 1.0001 }, { result: [] }, { error: undefined }])(
  "refuses a job with %j",
  (change) => {
    const job = {
      jobId: "j",
      status: "running",
      progress: 1,
      result: null,
      error: null,
      ...change,
    };
    // The one-element key list turns into the key's name, so each row must be refused for the very
    // field it changes. Progress may be 1, as in the base job, but not 1.0001.
    expect(() => parseSidecarJob(job)).toThrow(`Sidecar job has invalid ${Object.keys(change)}`);
  },
);

it("lets no secret of the host's environment through, and keeps the sidecar offline", () => {
  const environment = sanitizedSidecarEnvironment({
    HF_TOKEN: "secret",
    HF_HUB_OFFLINE: "0",
    LANG: "",
  });
  // The host's "0" gives way to "1", so its setting cannot put the sidecar online.
  expect(environment).toMatchObject({ HF_HUB_OFFLINE: "1", LANG: "" });
  expect(environment).not.toHaveProperty("HF_TOKEN");
});

it("refuses a link in place of its private folder", () => {
  const link = join(temporaryFolder(), "runtime");
  // The link leads to an existing folder, so the refusal must come from looking at the link itself
  // and not at its target.
  symlinkSync(temporaryFolder(), link);
  expect(() => ensurePrivateRuntimeDirectory(link)).toThrow("Unsafe sidecar runtime directory");
});
