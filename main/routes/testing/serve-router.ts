import { once } from "node:events";
import type { AddressInfo } from "node:net";
import express, { type Router } from "express";
import { onTestFinished } from "vitest";
import { answerRouteNotFound, answerUnexpectedError } from "../../frame/http-errors";
import { readJsonBody } from "../../frame/json-body";

export type TestApi = Awaited<ReturnType<typeof serveRouter>>;

/**
 * Serves a router on loopback, behind the application's body reader and error answers, until the
 * test ends. Call it in a test or in `beforeEach`. The client's paths begin below `mountPath`.
 */
export async function serveRouter(mountPath: string, router: Router) {
  const server = express()
    .use(readJsonBody)
    .use(mountPath, router)
    .use(answerRouteNotFound, answerUnexpectedError)
    .listen(0, "127.0.0.1");
  // As the application's: a slow test would send into a connection that was just closed as idle.
  server.keepAliveTimeout = 0;
  await once(server, "listening");
  onTestFinished(async () => {
    server.close().closeAllConnections();
    await once(server, "close");
  });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}${mountPath}`;

  const sendJson =
    (method: string) =>
    // biome-ignore lint/suspicious/noExplicitAny: a test reads what it likes from an answer
    async <Body = any>(path = "", body?: unknown) => {
      const response = await fetch(url + path, {
        method,
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(body),
      });
      const text = await response.text();
      return { status: response.status, body: (text ? JSON.parse(text) : undefined) as Body };
    };

  return {
    /** For requests that are not JSON: `fetch(api.url + path, …)`. */
    url,
    get: sendJson("GET"),
    post: sendJson("POST"),
    put: sendJson("PUT"),
    patch: sendJson("PATCH"),
    delete: sendJson("DELETE"),
  };
}
