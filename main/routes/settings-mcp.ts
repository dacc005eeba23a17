/*
 * Reads and changes two MCP switches through the given runtime. A change needs both switches at
 * once, and answers with the view read again after the update.
 */
import { Router } from "express";
import { isRecord } from "../../shared/guards";
import { trackedAsyncHandler } from "../frame/api-activity";
import { ServiceError } from "../frame/service-error";
import type { McpRuntime } from "../mcp/runtime";
import { answerServiceError } from "./answer-service-error";

export function createMcpSettingsRouter(runtime: Pick<McpRuntime, "view" | "update">) {
  return Router()
    .get(
      "/",
      trackedAsyncHandler(async (_request, response) => response.json(await runtime.view())),
    )
    .patch(
      "/",
      trackedAsyncHandler(async (request, response) => {
        await runtime.update(parseSwitches(request.body));
        response.json(await runtime.view());
      }),
    )
    .use(answerServiceError);
}

/**
 * Collects unknown fields in others, so that { enabled: true, allowCloud: false, port: 1 } is
 * refused as a whole. A body that isn't a record is treated as an empty one, and fails the boolean
 * checks.
 */
function parseSwitches(body: unknown) {
  const { enabled, allowCloud, ...others } = isRecord(body)
    ? body
    : ({} as Record<string, unknown>);
  if (
    typeof enabled === "boolean" &&
    typeof allowCloud === "boolean" &&
    Object.keys(others).length === 0
  ) {
    return { enabled, allowCloud };
  }
  throw new ServiceError(
    400,
    "enabled and allowCloud must be booleans; no other fields are supported.",
    "validation",
  );
}
