/*
 * Lets the user pick an image and answers with what is issued for its path, or with null after a
 * dismissal.
 */
import type { BrowserWindow } from "#desktop";
import {
  issueProjectImageSelection,
  PROJECT_IMAGE_EXTENSIONS,
} from "../collections/projects/image-selections";
import { assertNotShuttingDown } from "../frame/application-state";
import { chooseFile } from "../frame/file-selections";

export async function selectProjectImage(window: BrowserWindow) {
  assertNotShuttingDown();
  const filter = { name: "Images", extensions: PROJECT_IMAGE_EXTENSIONS };
  const path = await chooseFile(window, "Choose Project Image", filter);
  if (path === null) return null;
  // A shutdown may have begun while the dialog stood open, and then no selection may be issued.
  assertNotShuttingDown();
  return issueProjectImageSelection(path);
}
