import { existsSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { version } from "../../package.json";
import { launch } from "../rig/launch";

const JSON_TYPE = { "Content-Type": "application/json" };

it("refuses bad requests, and keeps token, keys and home folder out of its log", async () => {
  const app = await launch();
  const { baseUrl, authToken } = app.api.session;
  const hubToken = `hf_${"s3cret".repeat(5)}`;
  const post = (body: string, headers = {}) =>
    app.api.fetch("/api/tags", { method: "POST", body, headers: { ...JSON_TYPE, ...headers } });

  const answers = await Promise.all([
    fetch(`${baseUrl}/api/settings`),
    post('{"name":"intruder"}', { "X-Tolmira-Auth": "0".repeat(64) }),
    post(`{"token":"${hubToken}`),
    post(JSON.stringify({ name: "x".repeat(2 ** 20) })),
    app.api.fetch("/api/settings/unheard-of"),
  ]);
  expect(answers.map(({ status }) => status)).toEqual([401, 401, 400, 500, 404]);
  expect(await app.api.get("/api/updates")).toMatchObject({
    status: "disabled",
    currentVersion: version,
  });

  await app.api.request("PUT", "/api/models/huggingface", { token: hubToken });
  await app.mainWindow.evaluate(
    (message) => window.electronAPI?.reportRendererError?.({ scope: "test", name: "E", message }),
    `${authToken} ${hubToken} ${app.home}/Music {"Authorization":"Bearer 0123456789"}`,
  );
  await expect.poll(() => app.log()).toContain("renderer test");
  expect(await app.quit()).toBe(0);

  expect(app.log()).toContain(`[diagnostic:${(await answers[3].json()).diagnosticId}]`);
  for (const secret of [authToken, hubToken, app.home, "0123456789"]) {
    expect(app.log() + app.process.output).not.toContain(secret);
  }
});

it.runIf(existsSync("/dev/full"))("works on while its log lies on a full disk", async () => {
  const app = await launch();
  const path = join(app.userData, "logs/tolmira.log");
  const report = (scope: string) =>
    app.mainWindow.evaluate(
      (scope) => window.electronAPI?.reportRendererError?.({ scope, name: "E", message: "" }),
      scope,
    );

  rmSync(path);
  symlinkSync("/dev/full", path);
  try {
    await report("without room");
    await expect.poll(() => app.process.output).toMatch(/file logging failed.*ENOSPC/);
    await app.api.post("/api/tags", { name: "saved" });
  } finally {
    // Reading this device never ends.
    rmSync(path);
  }
  await report("with room");
  await expect.poll(() => app.log()).toContain("renderer with room");
});
