/*
 * Decides whether this run can update itself and wires an `UpdateController` to the feed, the
 * bundle replacement and the recovery dialog. An installed run first deletes what earlier updates
 * left behind, and the driver's operations wait for that. Without a usable feed the controller
 * gets no driver.
 */
import { rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { app, dialog } from "#desktop";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { isLoopbackHttp } from "../../frame/loopback";
import { configuredUpdateFeed, type UpdateFeed } from "../maker-services";
import { removeUpdateLeftovers, replaceBundle } from "./bundle-swap";
import {
  UpdateController,
  type UpdateControllerOptions,
  type UpdateDriver,
} from "./update-controller";

interface AppUpdaterOptions
  extends Pick<UpdateControllerOptions, "requestRestart" | "beginRestart"> {
  /** A self-test never updates what it tests. */
  automated: boolean;
}

export function createAppUpdater({ automated, ...restart }: AppUpdaterOptions) {
  // Guards both the feed and the tidying, so a development run or a self-test neither reads a feed
  // address nor deletes files.
  const isInstalled = app.isPackaged && !automated;
  const feed = isInstalled ? configuredUpdateFeed() : null;
  const isAppleSilicon = process.platform === "darwin" && process.arch === "arm64";
  // Starts at once without delaying the start-up. A failure is reported and swallowed here, so it
  // can't make a later check fail.
  const tidied = isInstalled ? removeLastRunsFiles().catch(reportError) : Promise.resolve();
  // The driver needs a feed and an Apple silicon Mac, though a loopback feed lifts the hardware
  // condition. `noFeed` tells an installed copy without a feed apart from the other cases that
  // have no driver.
  return new UpdateController({
    version: app.getVersion(),
    driver:
      feed && (isAppleSilicon || isLoopbackHttp(feed.baseUrl)) ? lazyDriver(feed, tidied) : null,
    noFeed: isInstalled && !feed,
    ...restart,
    reportError,
    recoverInstall: () => void recoverInstall(),
  });
}

/** Loads the client at the first check, and lets it write only after the tidying has ended. */
function lazyDriver(feed: UpdateFeed, tidied: Promise<unknown>): UpdateDriver {
  let driver: UpdateDriver | undefined;
  async function loaded() {
    // The tidying removes the very folder that the archive is downloaded to, so a download begun
    // earlier could lose its file.
    await tidied;
    driver ??= (await import("./feed-driver")).createFeedDriver({
      feed,
      version: app.getVersion(),
      archivePath: join(downloadFolder(), "update.zip"),
      async installArchive(archivePath) {
        // The relaunch comes only after the bundle was replaced; if that throws, the application
        // neither relaunches nor quits here.
        await replaceBundle(runningBundle(), archivePath);
        app.relaunch();
        app.quit();
      },
    });
    return driver;
  }
  return {
    check: async () => (await loaded()).check(),
    download: async (signal, progress) => (await loaded()).download(signal, progress),
    install: async () => (await loaded()).install(),
  };
}

async function removeLastRunsFiles() {
  // `force` makes a missing folder count as success, as on a first run.
  await rm(downloadFolder(), { recursive: true, force: true });
  await removeUpdateLeftovers(runningBundle());
}

/** The application has shut down safely by now, so quitting needs no approval. */
async function recoverInstall() {
  try {
    const { response } = await dialog.showMessageBox({
      type: "error",
      title: "Tolmira update could not be installed",
      message: "Tolmira stopped safely, but the update could not be installed.",
      detail: "Reopen Tolmira to continue and try the update again.",
      buttons: ["Reopen Tolmira", "Quit"],
      defaultId: 0,
      cancelId: 1,
    });
    // Closing the dialog counts as "Quit", the button at index 1. `relaunch` only arranges a new
    // start, which happens once the application quits.
    if (response === 0) app.relaunch();
  } catch (error) {
    reportDiagnosticError("Update recovery dialog", error);
  }
  // Reached after either button and also when the dialog itself failed, so the stopped application
  // doesn't linger.
  app.quit();
}

function reportError(error: unknown) {
  reportDiagnosticError("Application update", error);
}

function downloadFolder() {
  return join(app.getPath("userData"), "updates");
}

function runningBundle() {
  // Three steps up from the executable: "Tolmira.app/Contents/MacOS/Tolmira" gives "Tolmira.app",
  // the folder to be replaced.
  return resolve(app.getPath("exe"), "../../..");
}
