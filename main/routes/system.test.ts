/*
 * Tests the disk space route over HTTP against a private data home, first with the library's
 * folder in place and then with the setting pointing at a missing one.
 */
import { expect, it } from "vitest";
import { GIB } from "../../shared/byte-units";
import { diskSpaceTier } from "../../shared/disk-space";
import { setSetting } from "../storage/settings";
import { privateDataHome } from "../storage/testing/private-data-home";
import { systemRouter } from "./system";
import { serveRouter } from "./testing/serve-router";

it("answers the room on the library's drive, and an internal error while that is away", async () => {
  const { home } = await privateDataHome();
  const api = await serveRouter("/api/system", systemRouter);

  const { body } = await api.get("/disk-space");
  // Free space differs between machines, so the expected tier is worked out from the very
  // freeBytes that was answered.
  expect(body).toEqual({
    tier: diskSpaceTier(body.freeBytes),
    freeBytes: expect.toSatisfy((bytes) => bytes > 0),
    warningBytes: 10 * GIB,
    criticalBytes: 2 * GIB,
    libraryPath: "~/Tolmira/Library",
  });

  // The router stays the same, so the second answer shows that the location is looked up per
  // request.
  setSetting("activeLibraryStorageLocation", `${home}/Missing Drive`);
  expect(await api.get("/disk-space")).toMatchObject({
    status: 500,
    body: { diagnosticId: expect.any(String) },
  });
});
