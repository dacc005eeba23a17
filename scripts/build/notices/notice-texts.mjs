import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { RESOURCES } from "../locations.mjs";
import { applicationNotices } from "./application-notices.mjs";
import { licenseReport } from "./license-report.mjs";

// The Licenses page tells what all steps of the build have shipped, the pages' own step included.
// So its texts are a module that the pages only point to, and that is written last.
const NOTICE_TEXTS_MODULE = "virtual:notice-texts";
const ADDRESS = "/assets/notice-texts.js";
const PATH = join(RESOURCES, "pages", ADDRESS);

/** @param {string[]} packages the shipped packages' folders, from the repository's root */
export async function writeNoticeTexts(packages) {
  const code = `export const APPLICATION_NOTICES = ${JSON.stringify(await applicationNotices())};
export const DEPENDENCY_LICENSE_REPORT = ${JSON.stringify(licenseReport(packages))};
`;
  if (existsSync(PATH) && readFileSync(PATH, "utf8") === code) return;
  writeFileSync(`${PATH}.partial`, code);
  renameSync(`${PATH}.partial`, PATH);
}

/**
 * Leads the page to the texts. The page server shows those of the last build.
 * @returns {import("vite").Plugin}
 */
export function noticeTexts() {
  return {
    name: "notice-texts",
    resolveId(id) {
      if (id !== NOTICE_TEXTS_MODULE) return null;
      return this.environment.mode === "build" ? { id: ADDRESS, external: "absolute" } : id;
    },
    load: (id) => (id === NOTICE_TEXTS_MODULE ? readFileSync(PATH, "utf8") : null),
  };
}
