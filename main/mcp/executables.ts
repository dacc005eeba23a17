import { basename, dirname, join } from "node:path";

const HELPER_PATH = /^(.+\.app\/Contents)\/Helpers\/Tolmira MCP\.app\/Contents\/MacOS\/([^/]+)$/;

/** The application that belongs to an MCP helper, or null when `executable` is no helper. */
export function desktopExecutableForMcp(executable: string): string | null {
  const [, contents, file] = HELPER_PATH.exec(executable) ?? [];
  return contents && file ? join(contents, "MacOS", file) : null;
}

export function mcpExecutableForDesktop(executable: string): string {
  const contents = dirname(dirname(executable));
  return join(contents, "Helpers/Tolmira MCP.app/Contents/MacOS", basename(executable));
}
