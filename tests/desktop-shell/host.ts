// The smallest host there can be: one window, and a bridge request that runs a test's own code.
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import * as desktop from "#desktop";

const { app, BrowserWindow, ipcMain, session } = desktop;
await app.whenReady();
session.defaultSession.setPermissionCheckHandler(() => false);

const server = createServer((_request, response) => {
  response.setHeader("Content-Type", "text/html");
  response.end(`<title>Page</title><script>sawBridge = "electronAPI" in window</script>
    <p style="margin: 60px"><input aria-label="Text"> <a href="/elsewhere">here</a>
    <a href="https://example.invalid/" target="_blank">there</a></p>`);
}).listen(0, "127.0.0.1");
await once(server, "listening");
const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

async function open(path: string) {
  const window = new BrowserWindow({ webPreferences: { preload: process.env.BRIDGE_SCRIPT } });
  await window.loadURL(origin + path);
  return window;
}

const heard: unknown[] = [];
const host = { ...desktop, open, heard };
export type Host = typeof host & { window: desktop.BrowserWindow; event: desktop.IpcMainEvent };

ipcMain.handle("run", (event, source, argument) => {
  const [window] = BrowserWindow.getAllWindows();
  return new Function(`return ${source}`)()({ ...host, window, event }, argument);
});
await open("/");
