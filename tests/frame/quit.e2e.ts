import { chromium, type Page } from "playwright-core";
import { expect, it } from "vitest";
import type { GeneratedAudioProjectView } from "../../shared/kinds/generated-audio-views";
import { requestSample } from "../rig/generations";
import { HostProcess } from "../rig/host-process";
import { install, launch } from "../rig/launch";
import { seedLibrary, waveOf } from "../rig/library-seeder";
import { Tripwire } from "../rig/tripwire";

/** Puts `handler` in charge of the page's leave requests, and notes the intents in `asked`. */
async function answerLeaveRequests(page: Page, handler: string) {
  await page.getByRole("heading", { level: 1 }).waitFor();
  await page.evaluate(`
    window.asked ??= [];
    window.unsubscribe = electronAPI.onMainWindowLeaveRequested((intent) => {
      asked.push(intent);
      return (${handler})();
    });
    null
  `);
}

it("stays open for as long as the page says no", async () => {
  const app = await launch();
  const page = app.mainWindow;
  const asked = () => page.evaluate("asked");

  await answerLeaveRequests(page, "() => false");
  await page.evaluate("electronAPI.requestMainWindowClose()");
  await answerLeaveRequests(page, "() => Promise.reject(new Error('Saving failed'))");
  // As a terminal does that is being closed.
  app.process.signal("SIGHUP");
  await expect.poll(asked).toEqual(["window", "quit"]);
  await page.evaluate("unsubscribe()");
  await app.requestClose();
  await expect.poll(asked).toEqual(["window", "quit", "window"]);
  await app.api.post("/api/tags", { name: "still working" });

  await answerLeaveRequests(page, "async () => true");
  await app.chooseMenuItem("File", "Close");
  await expect.poll(() => page.isClosed()).toBe(true);
  // A Mac's application outlives its last window.
  if (process.platform === "darwin") app.process.signal("SIGTERM");
  expect(await app.process.exited).toBe(0);
  expect(app.log()).not.toMatch(/ ERROR /);
});

it("asks again when the page loads anew before it has answered", async () => {
  const app = await launch();
  await answerLeaveRequests(app.mainWindow, "() => new Promise(() => location.reload())");
  expect(await app.quit()).toBe(0);
});

it("lets the user force a hung page, or keep it", async () => {
  const app = await launch();
  // As a page would that hangs while it draws its question.
  const hangSoon = "() => new Promise(() => setTimeout(() => { for (;;); }, 100))";
  await answerLeaveRequests(app.mainWindow, hangSoon);

  app.process.signal("SIGTERM");
  expect(await app.answerBox("Cancel")).toContain("cannot check for unsaved preset changes");
  await app.api.get("/api/health");

  app.process.signal("SIGTERM");
  await app.answerBox("Force Close");
  expect(await app.process.exited).toBe(0);
});

it("quits when the page has crashed", async () => {
  const app = await launch();
  const page = app.mainWindow;
  await answerLeaveRequests(page, "() => false");
  const crashed = page.waitForEvent("crash");
  (await page.context().newCDPSession(page)).send("Page.crash").catch(() => {});
  await crashed;
  expect(await app.quit()).toBe(0);
});

it("cuts off a client that has stopped reading its audio", async () => {
  const app = await install();
  await seedLibrary(app, [{ title: "Too long for any buffer", audio: waveOf(240, () => 0) }]);
  await app.start();
  const { samples } = await app.api.get<{ samples: { id: string }[] }>("/api/samples");
  const path = `/api/samples/${samples[0]?.id}`;
  const { project } = await app.api.get<{ project: GeneratedAudioProjectView }>(path);
  const download = await app.api.fetch(`${path}/variations/${project.variations[0]?.id}/audio`);
  expect(download.status).toBe(200);

  expect(await app.quit()).toBe(0);
  await expect(download.arrayBuffer()).rejects.toThrow();
});

it("stays open, with one box, until a service that won't stop has stopped", async () => {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });
  tripwire.waitWhen("renamed to", /\.wav$/);
  const { projectPath } = await requestSample(app);
  await tripwire.tripped();

  app.process.signal("SIGTERM");
  await (await app.panel("message")).getByText("will remain open and retry").waitFor();
  expect((await app.api.request("GET", "/api/health")).status).toBe(503);
  expect(app.mainWindow.isClosed()).toBe(false);
  // The attempts go on behind the box.
  tripwire.release();
  expect(await app.process.exited).toBe(0);

  await app.start();
  expect((await app.api.request("GET", projectPath)).status).toBe(200);
});

it("ends quietly when it is told to quit while it starts", async () => {
  const app = await install({ home: "fresh" });
  app.process = new HostProcess(app.home);
  await app.process.until("the start", () => app.log().includes("[app] starting"));
  expect(await app.quit()).toBe(0);
  expect(app.log()).not.toMatch(/ ERROR |\[server\]/);
});

it("never starts when it is told to quit before the host listens", async () => {
  const app = await install({ home: "fresh" });
  const quitAtOnce = `process.on('newListener',name=>name==='SIGTERM'&&process.nextTick(()=>process.kill(process.pid,name)))`;
  const env = { NODE_OPTIONS: `--import=data:text/javascript,${quitAtOnce}` };
  app.process = new HostProcess(app.home, { env });
  expect([await app.process.exited, app.log()]).toEqual([0, ""]);
});

it("quits when the user closes the blank window that it starts with", async () => {
  const app = await install({ home: "fresh" });
  app.process = new HostProcess(app.home);
  const address = await app.process.debuggingAddress();
  // Or it might put its page there first.
  app.process.signal("SIGSTOP");
  const browser = await chromium.connectOverCDP(address, { noDefaults: true });
  await browser.contexts()[0]?.pages()[0]?.close();
  app.process.signal("SIGCONT");
  expect(await app.process.exited).toBe(0);
  expect(app.log()).not.toMatch(/ ERROR |\[server\]/);
});

it("comes back when it is launched while it quits", async () => {
  const tripwire = new Tripwire();
  const app = await launch({ env: tripwire.env });
  tripwire.waitWhen("renamed to", /\.wav$/);
  await requestSample(app);
  await tripwire.tripped();
  app.process.signal("SIGTERM");
  await app.panel("message");
  expect(await new HostProcess(app.home).exited).toBe(0);
  tripwire.release();
  expect(await app.process.exited).toBe(0);
  await app.endSuccessor();
});
