/*
 * Scenes of what surrounds the pages: a missing page, a page that fails to load, and the dialogs
 * for disk space and updates. The dialogs are brought up by answers that mix the real status with
 * a few changed fields. Those answers are set before the visit, because the page asks for them as
 * it loads.
 */
import { GIB } from "../../../shared/byte-units";
import type { DiskSpaceStatus } from "../../../shared/disk-space";
import type { UpdateState } from "../../../shared/updates";
import type { Application } from "../../rig/application";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const FRAME_SCENES: Scene[] = [
  { name: "frame-missing-page", show: (app) => visit(app, "/nowhere") },
  {
    name: "frame-failed-page",
    async show(app) {
      // The page's own script is refused, while the rest of the app loads as usual.
      await app.mainWindow.route("**/settings-page-*.js", (route) => route.abort());
      await visit(app, "/settings");
    },
  },
  { name: "dialog-disk-low", show: (app) => showDiskWarning(app, "low", 7.4 * GIB) },
  { name: "dialog-disk-critical", show: (app) => showDiskWarning(app, "critical", 1.2 * GIB) },
  { name: "dialog-update-downloading", show: (app) => showUpdate(app, "downloading") },
  { name: "dialog-update-downloaded", show: (app) => showUpdate(app, "downloaded") },
];

/**
 * The tier is not worked out from freeBytes, so the caller has to pass two that agree.
 */
async function showDiskWarning(app: Application, tier: DiskSpaceStatus["tier"], freeBytes: number) {
  const status = await app.api.get<DiskSpaceStatus>("/api/system/disk-space");
  await answerInstead(app.mainWindow, "/api/system/disk-space", { ...status, tier, freeBytes });
  await visit(app, "/");
  await app.mainWindow.getByRole("alertdialog").waitFor();
}

async function showUpdate(app: Application, status: UpdateState["status"]) {
  // Each of the twelve copies starts with a line break, so a blank line follows the first sentence
  // and the list is long.
  const fixes = "\nFixed: a renamed tone kept its old title.".repeat(12);
  const notes = `Loops now end exactly on the bar.\n${fixes}`;
  await answerInstead(app.mainWindow, "/api/updates", {
    ...(await app.api.get<UpdateState>("/api/updates")),
    noFeed: undefined,
    status,
    progress: 42.5,
    release: { version: "0.4.0", bytes: 1.26 * GIB, notes },
    dialogRequest: 1,
  });
  await visit(app, "/");
  await app.mainWindow.getByRole("dialog").waitFor();
}
