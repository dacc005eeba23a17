import { expect, it } from "vitest";
import { install, launch } from "../rig/launch";
import { scriptSidecar } from "../rig/sidecar-script";
import { expectOnlyFilesOf, helperPids, livingAmong, requestTake } from "./takes";

const UNAVAILABLE = {
  status: "interrupted",
  error: {
    code: "sidecar_unavailable",
    message: "The local inference service became unavailable.",
  },
};

it("names the reason when the sidecar is killed or errs, and a retry gives the sound", async () => {
  const app = await launch();
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  const take = await requestTake(app);
  await take.rendering();
  const helpers = await helperPids(app);
  process.kill(helpers[0], "SIGKILL");
  expect(await take.ended()).toMatchObject(UNAVAILABLE);
  expect(livingAmong(helpers)).toEqual([]);

  scriptSidecar(app, { jobs: [{ wrong: "size" }] });
  await take.retry();
  expect((await take.ended()).error?.message).toBe("The generated audio file was invalid.");

  scriptSidecar(app, {});
  await take.retry();
  await take.plays();
  await expectOnlyFilesOf(app, [take]);
});

it("opens without a sidecar, and comes back through the status route", async () => {
  const app = await install();
  scriptSidecar(app, { server: "die" });
  await app.start();
  const take = await requestTake(app);
  await expect
    .poll(() => app.api.get("/api/inference"))
    .toMatchObject({ jobs: expect.arrayContaining([expect.objectContaining(UNAVAILABLE)]) });
  expect((await app.api.request("GET", "/api/inference/status")).status).toBe(503);

  scriptSidecar(app, {});
  await app.api.post("/api/inference/status/retry");
  await take.plays();
});

it("quits at the first attempt although the sidecar has fallen silent during a job", async () => {
  const app = await launch();
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  const take = await requestTake(app);
  await take.rendering();
  const helpers = await helperPids(app);
  scriptSidecar(app, { server: "silent", jobs: [{ stall: true }] });
  expect(await app.quit()).toBe(0);
  expect(app.log()).not.toContain("Tolmira shutdown failed");
  expect(livingAmong(helpers)).toEqual([]);

  scriptSidecar(app, {});
  await app.start();
  expect(await take.ended()).toMatchObject({ status: "cancelled", error: { code: "app_quit" } });
  await expectOnlyFilesOf(app, []);
});

// Left alone, the start would wait out three deadlines and then report the sidecar as not ready.
it("breaks off the start of a silent sidecar to quit, also for a request that waits for it", async () => {
  const app = await install();
  scriptSidecar(app, { server: "silent" });
  await app.start();
  const status = app.api.request("GET", "/api/inference/status");
  const take = await requestTake(app);
  expect(await app.quit()).toBe(0);
  expect((await status).status).toBe(503);
  expect(app.log()).toContain("Sidecar startup cancelled");

  scriptSidecar(app, {});
  await app.start();
  expect(await take.ended()).toMatchObject({ status: "cancelled" });
});
