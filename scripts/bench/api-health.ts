// A small answer through all of the server's filters, against bare Express with a JSON reader.
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import express from "express";
import { Client } from "undici";
import { getServerAuth } from "../../main/frame/auth";
import { createServer } from "../../main/frame/server";
import { API_AUTH_HEADER } from "../../shared/api";
import { compare, printRatio } from "./support/measure";

/**
 * How many requests one timed run sends. With 21 rounds, each side answers at least 6,300 of them.
 */
const REQUESTS = 300;
const ROUNDS = 21;
const headers = { [API_AUTH_HEADER]: getServerAuth(), "Content-Type": "application/json" };

const ours = await createServer({ routers: {} });
const bare = express()
  .use(express.json())
  .get("/api/health", (_request, response) => response.json({ ok: true }))
  .listen(0, "127.0.0.1");
// Port 0 lets the system pick a free port, which `address()` can tell only once the server
// listens. Without this wait the cast below would hide a null.
await once(bare, "listening");

const times = await compare(
  {
    ours: () => askRepeatedly(ours.origin),
    bare: () => askRepeatedly(`http://127.0.0.1:${(bare.address() as AddressInfo).port}`),
  },
  ROUNDS,
);
printRatio(`${REQUESTS} × /api/health`, times.ours, times.bare, 1.5);
bare.close();
await ours.close();

/**
 * The requests go one after another over one client, so the time is the sum of 300 single answers
 * and not of a parallel load.
 */
async function askRepeatedly(origin: string) {
  const client = new Client(origin);
  for (let count = 0; count < REQUESTS; count += 1) {
    const { statusCode, body } = await client.request({
      method: "GET",
      path: "/api/health",
      headers,
    });
    // The body has to be read to its end before the connection is free for the next request.
    await body.text();
    if (statusCode !== 200) throw new Error(`${origin} answered ${statusCode}.`);
  }
  await client.close();
}
