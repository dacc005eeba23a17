import { join } from "node:path";
import { resourcesPath } from "#desktop";

/** A file that ships with the application, in `Contents/Resources` or its development twin. */
export function resourcePath(...segments: string[]): string {
  return join(resourcesPath, ...segments);
}

export function bridgeScriptPath(name: "main" | "feedback" | "theme"): string {
  return resourcePath("app", "bridges", `${name}.js`);
}

export function pagesDirectory(): string {
  return resourcePath("pages");
}
