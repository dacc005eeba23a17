import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { fromRoot } from "../../scripts/build/locations.mjs";
import { Application } from "./application";
import { freshHome, setUpHome } from "./homes";
import type { HostOptions } from "./host-process";

export interface LaunchOptions extends HostOptions {
  /** "set-up", the default, is past first-run setup and has its models installed. */
  home?: "set-up" | "fresh";
}

/** The running application, for the length of the current test. */
export async function launch(options?: LaunchOptions): Promise<Application> {
  return (await install(options)).start();
}

/** The application before its first start, for a test that prepares the home itself. */
export async function install({ home = "set-up", ...options }: LaunchOptions = {}) {
  const application = new Application(home === "fresh" ? freshHome() : await setUpHome(), options);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "fail") await keepEvidence(application, task.name);
    await application.dispose();
  });
  return application;
}

async function keepEvidence(application: Application, testName: string) {
  const folder = fromRoot(`test-results/${testName.replace(/\W+/g, "-").slice(0, 100)}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "tolmira.log"), application.log());
  writeFileSync(join(folder, "output.txt"), application.process?.output ?? "");
  for (const [index, page] of application.windows().entries()) {
    const path = join(folder, `window-${index + 1}.png`);
    await page.screenshot({ path, timeout: 5000 }).catch(() => {});
  }
  console.error(`The log and screenshots are in ${folder}`);
}
