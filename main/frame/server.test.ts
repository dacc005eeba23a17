import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { type Response as Answer, Router } from "express";
import { describe, expect, it, onTestFinished } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { answerServiceError } from "../routes/answer-service-error";
import { trackApiOperation, trackedAsyncHandler } from "./api-activity";
import { getServerAuth } from "./auth";
import { createServer, type LocalApiServerOptions, PRODUCTION_CSP } from "./server";
import { ServiceError } from "./service-error";
import { loggedErrors } from "./testing/logged-errors";
import { deferred } from "./waiting";

const AUTH = { "X-Tolmira-Auth": getServerAuth() };
const JSON_TYPE = { "Content-Type": "application/json; charset=utf-8" };
const DEV_ORIGIN = "http://127.0.0.1:5173";

/** A server whose one route, /api/work, echoes the body unless it is given other `work`. */
async function serve({
  work,
  ...options
}: Partial<LocalApiServerOptions> & { work?: (response: Answer) => unknown } = {}) {
  const pagesFolder = temporaryFolder();
  writeFileSync(join(pagesFolder, "index.html"), "the page");
  writeFileSync(join(pagesFolder, "page.js"), "its script");
  const route = trackedAsyncHandler(({ body }, response) =>
    work ? work(response) : response.json({ body }),
  );
  const routers = { "/api/work": Router().use(route, answerServiceError) };
  const server = await createServer({ routers, pagesFolder, ...options });
  onTestFinished(() => server.close().catch(() => {}));

  const request = (path: string, init: RequestInit = { headers: AUTH }) =>
    fetch(server.origin + path, init);
  const post = (body: string, headers: HeadersInit = { ...AUTH, ...JSON_TYPE }) =>
    request("/api/work", { method: "POST", headers, body }).then(statusAndBody);
  async function openSocket() {
    const socket = connect(Number(new URL(server.origin).port), "127.0.0.1").on("error", () => {});
    onTestFinished(() => void socket.destroy());
    await once(socket, "connect");
    return socket;
  }
  return { server, request, post, openSocket };
}

const statusAndBody = async (response: Response) => [response.status, await response.json()];

describe("a request", () => {
  it("needs the token, before its body is even read", async () => {
    const { request, post } = await serve();
    const unauthorized = [401, { error: "Unauthorized" }];
    expect(await request("/api/health", {}).then(statusAndBody)).toEqual(unauthorized);
    expect(await request("/API/work", {}).then(statusAndBody)).toEqual(unauthorized);
    expect(await post("{", { ...JSON_TYPE, "X-Tolmira-Auth": "wrong" })).toEqual(unauthorized);
    expect(await request("/api/health").then(statusAndBody)).toEqual([200, { ok: true }]);
    expect(await request("/api/nothing").then(statusAndBody)).toEqual([
      404,
      { error: "API route not found" },
    ]);
  });

  it("has a body only when JSON was sent", async () => {
    const { post } = await serve();
    expect(await post("{}")).toEqual([200, { body: {} }]);
    expect(await post("")).toEqual([200, {}]);
    expect(await post("{}", { ...AUTH, "Content-Type": "audio/wav" })).toEqual([200, {}]);
    expect(await post("{")).toEqual([
      400,
      { error: "Malformed JSON request body", code: "validation" },
    ]);
  });

  it("is read the same without a named character set, as the pages send it", async () => {
    loggedErrors();
    const { post } = await serve();
    const plain = (body: string) => post(body, { ...AUTH, "Content-Type": "application/json" });
    // Long enough to come in pieces, which then end inside a character.
    const text = "♪".repeat(300_000);
    expect(await plain(JSON.stringify({ text }))).toEqual([200, { body: { text } }]);
    expect(await plain("\ufeff{}")).toEqual([200, { body: {} }]);
    expect(await plain("")).toEqual([200, {}]);
    expect((await plain("{"))[0]).toBe(400);
    expect((await plain("{}".padEnd(2 ** 20 + 1)))[0]).toBe(500);
  });

  it("may carry one mebibyte and no more", async () => {
    const log = loggedErrors();
    const { post } = await serve();
    expect(await post("{}".padEnd(2 ** 20))).toEqual([200, { body: {} }]);

    const [status, body] = await post("{}".padEnd(2 ** 20 + 1));
    expect([status, body.error]).toEqual([500, "An internal application error occurred."]);
    expect(log[0]).toContain(`[diagnostic:${body.diagnosticId}] Local API request failed`);
  });

  it.each([
    [new ServiceError(409, "Taken.", "taken"), [409, { error: "Taken.", code: "taken" }]],
    [
      new Error("inner detail"),
      [500, { error: "An internal application error occurred.", diagnosticId: expect.any(String) }],
    ],
  ])("that fails with %s tells only what is meant for the user", async (error, answer) => {
    const { post } = await serve({ work: () => Promise.reject(error) });
    expect(await post("")).toEqual(answer);
  });

  it("that fails in mid-answer loses its connection, so that half never passes as whole", async () => {
    const { request } = await serve({
      work(response) {
        response.write("half");
        throw new ServiceError(404, "Gone.");
      },
    });
    await expect(request("/api/work").then((response) => response.text())).rejects.toThrow();
  });
});

describe("the pages", () => {
  it.each([
    ["/page.js", { Range: "bytes=999-" }, 416],
    ["/samples", { Range: "bytes=999-" }, 416],
    ["/page.js", { "If-Match": '"other"' }, 412],
  ])("refuse %s with %o, and log nothing", async (path, headers, status) => {
    const errors = loggedErrors();
    const { request } = await serve();
    expect([(await request(path, { headers })).status, errors]).toEqual([status, []]);
  });

  it("are served under the content policy, with the document for every route", async () => {
    const { request } = await serve();
    for (const [path, text] of [
      ["/page.js", "its script"],
      ["/instrument/jam", "the page"],
      ["/%E0%A4%A", "the page"],
      ["/..%2f..%2fetc/passwd", "the page"],
      ["/__editor-spike", "Not found"],
    ] as const) {
      const response = await request(path, {});
      expect(await response.text(), path).toBe(text);
      expect(response.headers.get("Content-Security-Policy")).toBe(PRODUCTION_CSP);
    }
  });

  it.each([
    { rendererOrigin: DEV_ORIGIN, origin: DEV_ORIGIN, status: 204, allowed: DEV_ORIGIN },
    { rendererOrigin: DEV_ORIGIN, origin: "http://example.com", status: 403, allowed: null },
    { rendererOrigin: undefined, origin: DEV_ORIGIN, status: 204, allowed: null },
  ])("of $origin get $status for a preflight when $rendererOrigin is let in", async (row) => {
    const { request } = await serve({ rendererOrigin: row.rendererOrigin });
    const headers = { Origin: row.origin };
    const response = await request("/api/work", { method: "OPTIONS", headers });
    expect(response.status).toBe(row.status);
    expect(response.headers.get("Access-Control-Allow-Origin")).toBe(row.allowed);
  });
});

describe("the end", () => {
  it("turns new work away while running work finishes", async () => {
    const [started, finish] = [deferred(), deferred()];
    const { server, request, post } = await serve({
      async work(response) {
        started.resolve();
        await finish.promise;
        response.json("done");
      },
    });
    const running = post("");
    await started.promise;
    let drained = false;
    const draining = server.quiesce().then(() => {
      drained = true;
    });

    const refused = await request("/api/health");
    expect(Object.fromEntries(refused.headers)).toMatchObject({
      connection: "close",
      "cache-control": "no-store",
      "referrer-policy": "no-referrer",
      "x-content-type-options": "nosniff",
    });
    expect(await statusAndBody(refused)).toEqual([503, { error: "Tolmira is shutting down" }]);
    expect((await request("/")).status).toBe(503);
    await expect(trackApiOperation(() => {})).rejects.toThrow("Tolmira is shutting down");
    await expect(serve()).rejects.toThrow("Cannot reset API activity while requests are active");
    expect(drained).toBe(false);

    finish.resolve();
    await draining;
    expect(await running).toEqual([200, "done"]);
  });

  it("refuses a request whose body was still arriving", async () => {
    const { server, openSocket } = await serve();
    const socket = await openSocket();
    socket.write(
      `POST /api/work HTTP/1.1\r\nHost: x\r\nX-Tolmira-Auth: ${getServerAuth()}\r\n` +
        "Content-Type: application/json\r\nContent-Length: 2\r\nExpect: 100-continue\r\n\r\n",
    );
    await once(socket, "data");
    await server.quiesce();
    socket.write("{}");
    expect(String(await once(socket, "data"))).toMatch(/^HTTP\/1.1 503 .*Connection: close/s);
  });

  it("isn't held up by a client that has stopped reading, yet waits for slow work", async () => {
    const [streaming, thinking, streamEnded] = [deferred(), deferred(), deferred()];
    function* endlessly() {
      for (;;) yield Buffer.alloc(65_536);
    }
    const { server, post, openSocket } = await serve({
      patienceMs: 100,
      async work(response) {
        if (response.req.method === "GET") {
          streaming.resolve();
          await pipeline(Readable.from(endlessly()), response).catch(streamEnded.resolve);
        } else {
          thinking.resolve();
          await streamEnded.promise;
          response.json("done");
        }
      },
    });
    const slow = post("");
    const socket = await openSocket();
    socket.write(`GET /api/work HTTP/1.1\r\nHost: x\r\nX-Tolmira-Auth: ${getServerAuth()}\r\n\r\n`);
    await Promise.all([streaming.promise, thinking.promise]);

    await server.quiesce();
    expect(await slow).toEqual([200, "done"]);
  });

  it.each([
    { client: "only connected", sent: "", patienceMs: 600_000 },
    { client: "never ends its request", sent: "GET / HTTP/1.1\r\n", patienceMs: 100 },
  ])("comes although a client $client", async ({ sent, patienceMs }) => {
    const { server, request, openSocket } = await serve({ patienceMs });
    (await openSocket()).write(sent);
    await request("/api/health").then(statusAndBody);
    await server.close();
    await expect(request("/")).rejects.toThrow();
  });
});
