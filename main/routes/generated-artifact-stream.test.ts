/*
 * Tests the streaming of an open file through a real HTTP server, mainly that its descriptor is
 * closed however the answer ends. The route opens the file itself, streams it, and then reports
 * through a promise what became of the descriptor. The cache policy is tested apart, as a plain
 * function.
 */
import { fstatSync, openSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Router } from "express";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { deferred } from "../frame/waiting";
import {
  generatedArtifactCacheControl,
  streamGeneratedArtifact,
} from "./generated-artifact-stream";
import { serveRouter } from "./testing/serve-router";

/**
 * Large enough that the answer should still be under way when the client cancels it.
 */
const BYTES = 20_000_000;

/** `released` tells, once the stream has settled, whether its descriptor was closed. */
async function serveFile(openFor: "r" | "a") {
  const path = join(temporaryFolder(), "take.wav");
  writeFileSync(path, Buffer.alloc(BYTES));
  const released = deferred<boolean>();
  const router = Router().get("/", async (_request, response) => {
    const fd = openSync(path, openFor);
    // The inode identifies the file behind the descriptor, for the comparison after the stream.
    const { ino } = fstatSync(fd);
    const options = {
      contentType: "audio/wav",
      cacheControl: "max-age=1",
      notFoundMessage: "Gone",
    };
    await streamGeneratedArtifact(response, { path, fd, byteLength: BYTES }, options);
    try {
      // A closed descriptor's number can be given to another file at once, so a different inode
      // also proves the closing. If the number is unused, `fstatSync` throws instead.
      released.resolve(fstatSync(fd).ino !== ino);
    } catch {
      released.resolve(true);
    }
  });
  const { url } = await serveRouter("/audio", router);
  return { response: await fetch(url), released: released.promise };
}

it("closes the file when the client goes away halfway", async () => {
  const { response, released } = await serveFile("r");
  expect(response.headers.get("Cache-Control")).toBe("max-age=1");
  // Cancelling the body drops the connection, and the route's wait must still end.
  await response.body?.cancel();
  expect(await released).toBe(true);
});

it("answers 404, uncached, when the first read fails", async () => {
  // A descriptor opened for appending cannot be read, so the stream fails before its first byte
  // while the headers can still be changed.
  const { response, released } = await serveFile("a");
  expect([response.status, await response.json()]).toEqual([404, { error: "Gone" }]);
  expect(response.headers.get("Content-Type")).toContain("application/json");
  // The route asked for "max-age=1", which the failure must replace, or the client could keep the
  // 404.
  expect(response.headers.get("Cache-Control")).toBe("private, no-store");
  expect(await released).toBe(true);
});

// Only the job's exact id as a string earns the long policy. The row with `["job"]` matters
// because a loose comparison would turn the array into "job" and accept it.
it.each([
  ["peaks", "job", "private, max-age=31536000, immutable"],
  ["peaks", "older job", "private, no-store"],
  ["peaks", ["job"], "private, no-store"],
  ["audio", "job", "private, no-store"],
] as const)("lets %s with the revision %j be kept as: %s", (asset, revision, policy) => {
  expect(generatedArtifactCacheControl(asset, revision, "job")).toBe(policy);
});
