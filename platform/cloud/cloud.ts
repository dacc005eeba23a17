import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import {
  type Answer,
  type BilledRequest,
  type CloudFault,
  Refusal,
  type RequestKind,
} from "./exchange";
import { googleRoutes } from "./google";
import { stabilityRoutes } from "./stability";

/** Each provider takes every key that begins with its own, as the key of another account. */
export const STAND_IN_KEYS = {
  stability: "stand-in-stability-key",
  gemini: "stand-in-google-key",
};

/** Stability and Google on one loopback port: as strict as they are, with real media, and a bill. */
export class CloudStandIn {
  readonly ledger: BilledRequest[] = [];
  /** Everything that has arrived, billed or not. */
  readonly requests: RequestKind[] = [];
  readonly #routes = [
    ...stabilityRoutes(STAND_IN_KEYS.stability, this.ledger),
    ...googleRoutes(STAND_IN_KEYS.gemini, this.ledger),
  ];
  readonly #script: { kind: RequestKind; fault: CloudFault }[] = [];
  readonly #held: (() => void)[] = [];
  readonly #server = createServer((request, response) => {
    // A client that hangs up is no failure of a provider.
    this.#serve(request, response).catch(() => response.destroy());
  });

  static async start(port = 0) {
    const cloud = new CloudStandIn();
    await once(cloud.#server.listen(port, "127.0.0.1"), "listening");
    return cloud;
  }

  get url() {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  /** The settings that send the application here. */
  get env() {
    return { TOLMIRA_STABILITY_URL: this.url, TOLMIRA_GEMINI_URL: this.url };
  }

  /** Scripts the next requests of a kind, one fault each. */
  next(kind: RequestKind, ...faults: CloudFault[]) {
    this.#script.push(...faults.map((fault) => ({ kind, fault })));
  }

  /** Lets everything go on that hangs or is pending now. */
  release() {
    for (const goOn of this.#held.splice(0)) goOn();
  }

  async close() {
    if (!this.#server.listening) return;
    this.#server.close().closeAllConnections();
    await once(this.#server, "close");
  }

  async #serve(request: IncomingMessage, response: ServerResponse) {
    const path = new URL(request.url ?? "/", "http://cloud").pathname;
    const body = await buffer(request);
    const route = this.#routes.find((one) => one.method === request.method && one.path.test(path));
    if (!route) return response.writeHead(404).end();

    this.requests.push(route.kind);
    const scripted = this.#script.findIndex(({ kind }) => kind === route.kind);
    const fault = (scripted >= 0 && this.#script.splice(scripted, 1)[0]?.fault) || {};
    if (fault.redirectTo) return response.writeHead(307, { Location: fault.redirectTo }).end();

    const released = new Promise<void>((resolve) => this.#held.push(resolve));
    let answer: Answer;
    try {
      answer =
        fault.answer ??
        (await route.answer({ path, headers: request.headers, body, fault, released }));
    } catch (error) {
      if (!(error instanceof Refusal)) console.error(error);
      answer = error instanceof Refusal ? error.answer : { status: 500 };
    }
    await deliver(response, answer, fault, released);
  }
}

async function deliver(
  response: ServerResponse,
  { status, type = "application/json", body = "" }: Answer,
  { hang, cut, bytesPerSecond }: CloudFault,
  released: Promise<void>,
) {
  if (cut === "before") return response.destroy();
  if (hang === "before") await released;
  const bytes = Buffer.isBuffer(body)
    ? body
    : Buffer.from(typeof body === "string" ? body : JSON.stringify(body));
  response.writeHead(status, { "Content-Type": type, "Content-Length": bytes.length });

  const half = Math.floor(bytes.length / 2);
  await write(response, bytes.subarray(0, half), bytesPerSecond);
  if (cut === "inside") return response.socket?.end();
  if (hang === "inside") await released;
  await write(response, bytes.subarray(half), bytesPerSecond);
  response.end();
}

async function write(response: ServerResponse, bytes: Buffer, bytesPerSecond?: number) {
  if (!bytesPerSecond) return response.write(bytes);
  const step = Math.ceil(bytesPerSecond / 10);
  for (let start = 0; start < bytes.length && !response.destroyed; start += step) {
    response.write(bytes.subarray(start, start + step));
    await delay(100);
  }
}
