/*
 * Checks that a cancellation or a deletion arriving in the middle of other work neither blocks the
 * application nor leaves files behind. Sidecar scripts hold a job while it prepares or renders,
 * and a tripwire holds the application at a chosen rename until it is released. With a job held,
 * the tests cancel, delete or request more, and finally compare the library with the takes that
 * should remain.
 */
import { rmSync } from "node:fs";
import { expect, it } from "vitest";
import { launch } from "../rig/launch";
import { scriptSidecar } from "../rig/sidecar-script";
import { Tripwire } from "../rig/tripwire";
import { expectOnlyFilesOf, generatedPaths, requestTake, type Take } from "./takes";

async function expectCancelled(take: Take) {
  expect(await take.ended()).toMatchObject({ status: "cancelled", error: { code: "cancelled" } });
}

it("cancels while waiting, preparing, rendering and publishing, and runs the next job", async () => {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });

  scriptSidecar(app, { jobs: [{ stall: true }] });
  const preparing = await requestTake(app);
  const waiting = await requestTake(app);
  await preparing.preparing();
  // The waiting take goes first. Cancelling the stalled one first would let the waiting one begin,
  // and it would no longer be cancelled while it waits.
  for (const take of [waiting, preparing]) {
    await take.cancel();
    await expectCancelled(take);
  }

  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  const rendering = await requestTake(app);
  await rendering.rendering();
  await rendering.cancel();
  await expectCancelled(rendering);

  scriptSidecar(app, {});
  // Armed before the request, so the rename can't slip past.
  tripwire.waitWhen("renamed to", /\.wav$/);
  const publishing = await requestTake(app);
  const next = await requestTake(app);
  await tripwire.tripped();
  // Answered while the rename is still held, so the cancellation surely comes before the
  // publishing ends.
  await publishing.cancel();
  tripwire.release();
  await expectCancelled(publishing);

  await next.plays();
  // Also shows that the WAV already renamed for the cancelled take was removed.
  await expectOnlyFilesOf(app, [next]);
});

it("goes on answering while a deletion waits for the lock of its WAV", async () => {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });
  const held = await requestTake(app);
  await held.plays();

  // Making lost peaks again takes the WAV's lock, as an export does.
  for (const path of generatedPaths(app)) if (path.endsWith(".peaks.dat")) rmSync(path);
  tripwire.waitWhen("renamed to", /\.peaks\.dat$/);
  // Neither this request nor the deletion is awaited yet: both hang until the release, and
  // awaiting them here would never end.
  const peaks = app.api.fetch(`${held.path}/peaks`);
  await tripwire.tripped();
  const deletion = app.api.delete(held.projectPath);

  const other = await requestTake(app, "sound-fx");
  await other.plays();
  // The sample is still listed, as its deletion is waiting.
  expect(await app.api.get("/api/samples")).toMatchObject({ samples: [{ status: "completed" }] });

  tripwire.release();
  expect((await peaks).status).toBe(200);
  expect(await deletion).toEqual({ deleted: true });
  await expectOnlyFilesOf(app, [other]);
});
