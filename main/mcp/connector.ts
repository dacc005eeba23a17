import { notInThisVersion } from "../frame/not-in-this-version";

export interface McpConnectorOptions {
  /** The application to launch when none runs. */
  desktopExecutable: string;
}

/**
 * Relays MCP between the standard streams and the running application, until the client leaves.
 * Whatever this module imports is loaded by every helper: keep database and windows out of it.
 */
export async function serveMcpConnector(_options: McpConnectorOptions): Promise<void> {
  throw notInThisVersion("The MCP connector");
}
