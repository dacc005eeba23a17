// The build runs this module and ships only its values (`PRECOMPUTED_MODULES`), so they must be
// plain JSON. A helper then lists the tools without making their schemas.
import { listTools } from "./catalog";

export { MCP_INSTRUCTIONS } from "./catalog";
export const LISTED_TOOLS = listTools();
