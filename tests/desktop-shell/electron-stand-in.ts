// Stands in for Electron's binary, started on an application's folder: runs the application's entry,
// and is the module `electron` to it, with the objects of the Chromium shell.
import { EventEmitter } from "node:events";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import * as chromium from "../../platform/desktop/chromium/index";

export * from "../../platform/desktop/chromium/index";
export const { app } = chromium;
export const powerMonitor = new EventEmitter();

/** A sandboxed bridge script asks Electron's `require` for its module. */
export class BrowserWindow extends chromium.BrowserWindow {
  constructor(options: chromium.BrowserWindowConstructorOptions) {
    const script = options.webPreferences?.preload ?? "";
    const preload = `${script}.with-require`;
    writeFileSync(preload, `const require = () => desktopBridge;\n${readFileSync(script, "utf8")}`);
    super({ ...options, webPreferences: { ...options.webPreferences, preload } });
  }
}

// SIGUSR2 is the system's shutdown. Who doesn't hold it is ended.
process.on("SIGUSR2", () => {
  let isHeld = false;
  const preventDefault = () => {
    isHeld = true;
  };
  powerMonitor.emit("shutdown", { preventDefault });
  if (!isHeld) process.exit(1);
});

const folder = app.getAppPath();
const { main } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
const entryIsEvaluated = import(join(folder, main));
// Electron is ready no sooner.
const whenReady = app.whenReady.bind(app);
Object.assign(app, { whenReady: () => entryIsEvaluated.then(whenReady) });
void entryIsEvaluated.then(() => console.error("Electron is ready."));
