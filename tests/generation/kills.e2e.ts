import { expect, it } from "vitest";
import { launch } from "../rig/launch";
import { scriptSidecar } from "../rig/sidecar-script";
import { Tripwire } from "../rig/tripwire";
import { expectOnlyFilesOf, helperPids, KINDS, livingAmong, requestTake } from "./takes";

it("killed while it renders, leaves no helper alive and runs the waiting work", async () => {
  const app = await launch();
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  const rendering = await requestTake(app);
  await rendering.rendering();
  const waiting = await Promise.all(KINDS.map((kind) => requestTake(app, kind)));
  const helpers = await helperPids(app);
  await app.kill();
  await expect.poll(() => livingAmong(helpers)).toEqual([]);

  scriptSidecar(app, {});
  await app.start();
  expect(await rendering.ended()).toMatchObject({
    status: "interrupted",
    error: { message: "The application restarted before inference completed." },
  });
  for (const take of waiting) await take.plays();
  await expectOnlyFilesOf(app, waiting);
});

it.each(KINDS)(
  "killed right after the rename, completes the %s at the next start",
  async (kind) => {
    const { app, tripwire, restartAfterKill } = await launchWithTripwire();
    tripwire.killWhen("renamed to", /\.wav$/);
    const take = await requestTake(app, kind);
    await restartAfterKill();
    await take.plays();
    await expectOnlyFilesOf(app, [take]);
  },
);

it("killed while deleting, has the project whole before the commit and gone after it", async () => {
  const { app, tripwire, restartAfterKill } = await launchWithTripwire();
  const take = await requestTake(app);
  await take.plays();

  tripwire.killWhen("renamed to", /\.wav\.deleting-/);
  await expect(app.api.delete(take.projectPath)).rejects.toThrow("fetch failed");
  await restartAfterKill();
  await expectOnlyFilesOf(app, [take]);
  await take.plays();

  tripwire.killWhen("about to unlink", /\.deleting-/);
  await expect(app.api.delete(take.projectPath)).rejects.toThrow("fetch failed");
  await restartAfterKill();
  expect((await app.api.request("GET", take.projectPath)).status).toBe(404);
  await expectOnlyFilesOf(app, []);
});

async function launchWithTripwire() {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });
  async function restartAfterKill() {
    await tripwire.tripped();
    await app.kill();
    await app.start();
  }
  return { app, tripwire, restartAfterKill };
}
