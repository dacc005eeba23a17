import { expect, it } from "vitest";
import { CATALOG } from "../../main/models/catalog";
import { startTestHub } from "../../main/models/testing/test-hub";
import committedLock from "../../platform/model-hub/model-lock.json";
import { generateLock } from "./generate-lock";

it("has written the committed stand-in lock from today's catalog and hub", async () => {
  const hub = await startTestHub();
  const lock = await generateLock(CATALOG, { hubUrl: hub.url });
  expect({ standIn: true, ...lock }, "run: npm run model-lock -- --stand-in").toEqual(
    committedLock,
  );
  // The real large files are gigabytes: their digests must come from the listing.
  expect(hub.downloads.filter(({ path }) => /\.(npz|safetensors)$/.test(path))).toEqual([]);
});

it("pins no file whose size differs from the listing", async () => {
  const hub = await startTestHub();
  hub.fault = { only: "vocab.json", wrongSize: true };
  await expect(generateLock(CATALOG.slice(-1), { hubUrl: hub.url })).rejects.toThrow(
    /did not send the \d+ bytes of .*vocab\.json/,
  );
});
