import type { Router } from "express";
import type { McpProjectTarget } from "../../shared/mcp-destinations";

/** The side of the MCP connector that runs inside the application. */
export interface McpRuntime {
  readonly settingsRouter: Router;
  /** Comes up as the stored preferences say. */
  initialize(): Promise<void>;
  /** Admits no new tool call. May be called more than once. */
  quiesce(): void;
  close(): Promise<void>;
}

export interface McpRuntimeHost {
  openProject(target: McpProjectTarget): Promise<void>;
}

/** This version has no connector, and so its settings route answers 404. */
export function createMcpRuntime(_host: McpRuntimeHost): McpRuntime | null {
  return null;
}
