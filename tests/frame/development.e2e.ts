import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { writeLauncher } from "../../scripts/build/launchers.mjs";
import { HOST_ENTRY, RESOURCES } from "../../scripts/build/locations.mjs";
import { HostProcess } from "../rig/host-process";
import { install } from "../rig/launch";
import { temporaryFolder } from "../setup/temporary-folder";

/** The application as `npm run dev` starts it, with `servePage` as its page server. */
async function unpackaged(servePage: RequestListener) {
  const pages = createServer(servePage).listen(0, "127.0.0.1");
  await once(pages, "listening");
  onTestFinished(() => pages.close().closeAllConnections());
  const executable = join(temporaryFolder(), "host");
  writeLauncher(executable, HOST_ENTRY, { TOLMIRA_RESOURCES: RESOURCES });
  const address = `http://127.0.0.1:${(pages.address() as AddressInfo).port}/`;
  const options = { executable, env: { TOLMIRA_DEV_RENDERER_URL: address } };
  return { app: await install(options), options };
}

it("lets the page server's pages call the API, and quits on a signal without asking", async () => {
  const { app } = await unpackaged((_request, response) => {
    response.setHeader("Content-Type", "text/html");
    response.end("<script>electronAPI.onMainWindowLeaveRequested(() => false)</script>");
  });
  await app.start();
  const health = await app.mainWindow.evaluate(async ({ baseUrl, authToken }) => {
    const headers = { "X-Tolmira-Auth": authToken };
    return (await fetch(`${baseUrl}/api/health`, { headers })).json();
  }, app.api.session);
  expect(health).toEqual({ ok: true });
  expect(await app.quit()).toBe(0);
});

it("says why when its page doesn't load, and ends on a signal although the box is open", async () => {
  const { app } = await unpackaged((request) => request.destroy());
  await app.spawn();
  await (await app.panel("message")).getByText("loading 'http://127.0.0.1:").waitFor();
  expect(await app.quit()).toBe(1);
});

it("just quits when its window is closed while the page still loads", async ({ skip }) => {
  skip(process.platform === "darwin", "A Mac's application outlives its last window.");
  const { app, options } = await unpackaged((_request, response) => {
    response.setHeader("Content-Type", "text/html");
    response.write("<script>close()</script>");
  });
  app.process = new HostProcess(app.home, options);
  expect(await app.process.exited).toBe(0);
  expect(app.log()).not.toContain("startup failed");
});
