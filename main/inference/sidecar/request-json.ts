/*
 * Sends one JSON request over the sidecar's Unix socket and returns the parsed answer. `exchange`
 * does the transport and settles once, with status and text or with an error. `requestJson` then
 * parses the text and turns a status from 400 up into a `SidecarHttpError`. Callers can tell three
 * cases apart by class: the sidecar refused, it stayed silent, or the exchange broke.
 */
import { request } from "node:http";
import { isRecord } from "../../../shared/guards";
import { SIDECAR_AUTH_HEADER } from "./protocol";

/**
 * Counted while the answer arrives, so an oversized one is cut off instead of being held in memory
 * whole.
 */
const MAX_RESPONSE_BYTES = 5 * 1024 * 1024;

export class SidecarHttpError extends Error {
  override name = "SidecarHttpError";

  constructor(
    readonly status: number,
    readonly code: string | null,
    message: string,
  ) {
    super(message);
  }
}

/**
 * A class of its own, because a sidecar that doesn't answer is treated differently at shutdown
 * from one that answers with an error.
 */
export class SidecarTimeoutError extends Error {
  override name = "SidecarTimeoutError";
}

/**
 * A `SidecarRuntime` has both members and is passed as the address itself.
 */
interface SidecarAddress {
  socketPath: string;
  authToken: string;
}

export interface RequestOptions {
  method?: "GET" | "POST";
  body?: unknown;
  /** For the whole exchange: an answer that trickles is as good as none. */
  timeoutMs?: number;
}

/** One request over the sidecar's socket. Nothing is retried here. */
export async function requestJson(
  address: SidecarAddress,
  path: string,
  options: RequestOptions = {},
): Promise<unknown> {
  const { status, text } = await exchange(address, path, options);
  let parsed: unknown;
  try {
    // An answer without a body counts as an empty object, since `JSON.parse` would throw on it.
    parsed = text === "" ? {} : JSON.parse(text);
  } catch {
    throw new Error(`Sidecar returned invalid JSON for ${path}`);
  }
  if (status < 400) return parsed;
  const { code, message } = errorDetail(parsed, text || `HTTP ${status}`);
  throw new SidecarHttpError(status, code, message);
}

/**
 * Reads two shapes. `{detail: "busy", code: "x"}` and `{detail: {code: "x", message: "busy"}}`
 * both give code "x" and message "busy". For anything else the code is null and the whole text, or
 * "HTTP 500" for an empty one, becomes the message.
 */
function errorDetail(parsed: unknown, fallback: string) {
  const { detail, code } = isRecord(parsed) ? parsed : {};
  const told = typeof detail === "string" ? { code, message: detail } : detail;
  const text = (name: string) =>
    isRecord(told) && typeof told[name] === "string" ? told[name] : null;
  return { code: text("code"), message: text("message") ?? fallback };
}

function exchange(
  { socketPath, authToken }: SidecarAddress,
  path: string,
  { method = "GET", body, timeoutMs = 5000 }: RequestOptions,
) {
  // Only undefined means no body. Null is sent, as the text "null".
  const payload = body === undefined ? undefined : JSON.stringify(body);
  // The length is counted in bytes, not characters: "é" is one character but two bytes, and a
  // length that is too small would cut the body short.
  const headers = {
    Accept: "application/json",
    "Content-Type": "application/json",
    [SIDECAR_AUTH_HEADER]: authToken,
    ...(payload !== undefined && { "Content-Length": Buffer.byteLength(payload) }),
  };
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    // A connection of its own: a kept one may be closed by the sidecar just as it is used again.
    const outgoing = request({ socketPath, path, method, headers, agent: false });
    // Rejects before destroying. A promise settles once, so the error that the destroyed request
    // may still emit can't replace this message.
    const fail = (message: string, Failure: new (message: string) => Error = Error) => {
      reject(new Failure(message));
      outgoing.destroy();
    };
    const timer = setTimeout(
      () => fail(`Sidecar ${path} timed out`, SidecarTimeoutError),
      timeoutMs,
    );
    // The timer has to go however the exchange ends, or it would keep running after the answer.
    outgoing.on("close", () => clearTimeout(timer));
    outgoing.on("error", reject).on("response", (response) => {
      const chunks: Buffer[] = [];
      let bytes = 0;
      response.on("data", (chunk: Buffer) => {
        bytes += chunk.length;
        if (bytes > MAX_RESPONSE_BYTES) fail("Sidecar response exceeded size limit");
        else chunks.push(chunk);
      });
      // "close" also comes when the connection breaks midway, and `complete` tells the two apart.
      // The chunks are joined before decoding, since a character of several bytes may be split
      // between two of them.
      response.on("close", () => {
        if (!response.complete) return fail(`Sidecar response was interrupted for ${path}`);
        resolve({ status: response.statusCode ?? 0, text: Buffer.concat(chunks).toString() });
      });
    });
    outgoing.end(payload);
  });
}
