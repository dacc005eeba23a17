import { app } from "#desktop";
import { serveMcpConnector } from "./connector";
import { desktopLaunch, launchDesktop } from "./desktop-launch";
import { runtimeDirectory } from "./private-files";

/** The life of the process that an AI client starts. Completes when the client has left. */
export async function runMcpHelper(desktopExecutable: string) {
  const ending = new AbortController();
  for (const signal of ["SIGINT", "SIGTERM"]) process.once(signal, () => ending.abort());

  const directory = runtimeDirectory(app.getPath("userData"), app.isPackaged);
  const desktop = desktopLaunch(desktopExecutable, app.getAppPath(), app.isPackaged);
  await serveMcpConnector({
    directory,
    version: app.getVersion(),
    input: process.stdin,
    output: process.stdout,
    signal: ending.signal,
    launch: () => launchDesktop(directory, desktop),
  }).closed;
}
