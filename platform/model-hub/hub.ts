import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { pipeline } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import { commitId, fileChunks, fileSha256, objectId } from "./file-contents";
import { type HubFile, type HubRepositories, REPOSITORIES } from "./repositories";

/** How the hub misbehaves for a test. A client asks twice for a file: for its size, for its bytes. */
export interface HubFault {
  /** Only for addresses that contain this text. */
  only?: string;
  /** Answers this status. */
  refuse?: number;
  /** Tells the size, and then answers this status. */
  refuseBytes?: number;
  /** Never answers. */
  silent?: boolean;
  /** Answers as a network does that wants a login first: with a page of its own. */
  loginPage?: boolean;
  missing?: boolean;
  wrongSize?: boolean;
  wrongByte?: boolean;
  /** Answers a request for the remainder with the whole file. */
  ignoreRange?: boolean;
  bytesPerSecond?: number;
  /** Sends this much more than it has announced. */
  extraBytes?: number;
  /** Sends this much of a file and closes the connection. */
  cutAfterBytes?: number;
  /** Sends this much of a file and then nothing more, with the connection left open. */
  stallAfterBytes?: number;
}

interface HubRequest {
  path: string;
  range?: string;
  token?: string;
}

const SIZE_QUESTION = "bytes=0-0";
const FILE_ADDRESS = /^\/(?<repo>[^/]+\/[^/]+)\/resolve\/(?<revision>[^/]+)\/(?<path>.+)$/;
const API_ADDRESS =
  /^\/api\/models\/(?<repo>[^/]+\/[^/]+)\/(?<question>tree|revision)\/(?<revision>[^/]+)$/;

/** Answers the Hugging Face Hub's own addresses on loopback, with small made-up packages. */
export class ModelHub {
  readonly requests: HubRequest[] = [];
  /** Holds for the requests that arrive from now on. */
  fault: HubFault = {};
  readonly #repositories: HubRepositories;
  readonly #server = createServer((request, response) => {
    // A client that hangs up in the middle of a file is no failure of the hub.
    this.#answer(request, response).catch(() => response.destroy());
  });

  static async start(repositories = REPOSITORIES) {
    const hub = new ModelHub(repositories);
    await once(hub.#server.listen(0, "127.0.0.1"), "listening");
    return hub;
  }

  private constructor(repositories: HubRepositories) {
    this.#repositories = repositories;
  }

  get url() {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  /** The requests for bytes, without the questions for a size. */
  get downloads() {
    return this.requests.filter(
      ({ path, range }) => FILE_ADDRESS.test(path) && range !== SIZE_QUESTION,
    );
  }

  async close() {
    if (!this.#server.listening) return;
    this.#server.close().closeAllConnections();
    await once(this.#server, "close");
  }

  async #answer({ url = "/", headers }: IncomingMessage, response: ServerResponse) {
    const request: HubRequest = {
      path: decodeURIComponent(new URL(url, "http://hub").pathname),
      range: headers.range,
      token: headers.authorization?.replace("Bearer ", ""),
    };
    this.requests.push(request);
    const fault = request.path.includes(this.fault.only ?? "") ? this.fault : {};
    if (fault.silent) return;
    if (fault.refuse) return sendError(response, fault.refuse, "Refused");
    if (fault.loginPage) return void response.setHeader("Content-Type", "text/html").end("Sign in");
    if (request.path === "/api/whoami-v2") return sendAccount(response, request);

    const address = API_ADDRESS.exec(request.path) ?? FILE_ADDRESS.exec(request.path);
    const { repo = "", revision = "", question, path } = address?.groups ?? {};
    const files = this.#repositories[repo];
    if (!files) return sendError(response, 404, "RepoNotFound");
    const sha = commitId(files);
    if (![sha, "main", "HEAD"].includes(revision)) {
      return sendError(response, 404, "RevisionNotFound");
    }
    if (question === "revision") return sendJson(response, { id: repo, sha, gated: false });
    if (question === "tree") return sendJson(response, files.map(treeEntry));

    const file = files.find((candidate) => candidate.path === path);
    if (!file || fault.missing) return sendError(response, 404, "EntryNotFound");
    const served = fault.wrongSize ? { ...file, size: file.size + 1 } : file;
    await sendFile(response, served, request.range, request.range === SIZE_QUESTION ? {} : fault);
  }
}

async function sendFile(
  response: ServerResponse,
  file: HubFile,
  range: string | undefined,
  fault: HubFault,
) {
  if (fault.refuseBytes) return sendError(response, fault.refuseBytes, "Refused");
  const part = fault.ignoreRange ? null : /^bytes=(\d+)-(\d*)$/.exec(range ?? "");
  const start = Number(part?.[1] ?? 0);
  const end = part?.[2] ? Math.min(Number(part[2]) + 1, file.size) : file.size;
  if (part && start >= end) return sendError(response, 416, "RangeNotSatisfiable");
  response.writeHead(part ? 206 : 200, {
    "Content-Type": "application/octet-stream",
    ...(!fault.extraBytes && { "Content-Length": end - start }),
    ETag: `"${objectId(file)}"`,
    ...(part && { "Content-Range": `bytes ${start}-${end - 1}/${file.size}` }),
  });
  response.flushHeaders();

  const stop = Math.min(end, start + (fault.cutAfterBytes ?? fault.stallAfterBytes ?? Infinity));
  const isWhole = stop === end && !fault.extraBytes;
  await pipeline(spoil(fileChunks(file, start, stop), fault), response, { end: isWhole });
  if (fault.extraBytes) response.end(Buffer.alloc(fault.extraBytes));
  if (stop < end && fault.cutAfterBytes !== undefined) response.socket?.end();
}

async function* spoil(chunks: Iterable<Buffer>, { wrongByte, bytesPerSecond }: HubFault) {
  let spoilNext = wrongByte;
  for (const chunk of chunks) {
    if (spoilNext) chunk.writeUInt8(chunk.readUInt8(0) ^ 1);
    spoilNext = false;
    if (bytesPerSecond) await delay((1000 * chunk.length) / bytesPerSecond);
    yield chunk;
  }
}

/** Any token will do, except one that calls itself invalid; "org" in it makes an organisation. */
function sendAccount(response: ServerResponse, { token }: HubRequest) {
  if (!token || token.includes("invalid")) return sendError(response, 401, "InvalidCredentials");
  sendJson(response, {
    type: token.includes("org") ? "org" : "user",
    name: "stand-in",
    fullname: "Stand-in Account",
    auth: { type: "access_token" },
  });
}

function treeEntry(file: HubFile) {
  const { path, size } = file;
  const lfs = file.large ? { oid: fileSha256(file), size, pointerSize: 133 } : undefined;
  return { type: "file", oid: objectId(file), size, lfs, path };
}

function sendError(response: ServerResponse, status: number, code: string) {
  response.statusCode = status;
  sendJson(response.setHeader("X-Error-Code", code), { error: code });
}

function sendJson(response: ServerResponse, body: unknown) {
  response.setHeader("Content-Type", "application/json").end(JSON.stringify(body));
}
