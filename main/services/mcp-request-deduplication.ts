import { createHash } from "node:crypto";
import { eq } from "drizzle-orm";
import { getDb } from "../db/database";
import { mcpRequests } from "../db/schema";
import { canonicalJson } from "../frame/canonical-json";
import { McpAccessError } from "./mcp-preferences";

/** One tool call: the id that the client chose, and a digest of everything it asked for. */
export interface McpRequestIdentity {
  requestId: string;
  digest: string;
}

export function mcpRequestIdentity<Input extends { requestId: string }>(
  tool: string,
  input: Input,
): McpRequestIdentity {
  const digest = createHash("sha256").update(canonicalJson({ tool, input })).digest("hex");
  return { requestId: input.requestId, digest };
}

/** The job that this very call has started before, or null when its id is unused. */
export async function existingMcpRequest({ requestId, digest }: McpRequestIdentity) {
  const [recorded] = await getDb()
    .select()
    .from(mcpRequests)
    .where(eq(mcpRequests.requestId, requestId));
  if (!recorded) return null;
  if (recorded.requestDigest !== digest) {
    throw new McpAccessError(
      "request_conflict",
      "requestId was already used with different parameters. Use a new requestId for a new generation.",
    );
  }
  if (recorded.jobId === null) {
    throw new McpAccessError(
      "request_removed",
      "This request was already accepted, but its generation has since been removed. Use a new requestId to generate again.",
    );
  }
  return recorded.jobId;
}

/**
 * Answers a repeated call with the job it started the first time. `create` must record the identity
 * in the transaction of its job: of two calls at once, the primary key then refuses the second.
 */
export async function deduplicateMcpRequest(
  identity: McpRequestIdentity,
  create: () => Promise<string>,
): Promise<string> {
  const known = await existingMcpRequest(identity);
  if (known) return known;
  try {
    return await create();
  } catch (error) {
    const winner = await existingMcpRequest(identity);
    if (winner) return winner;
    throw error;
  }
}
