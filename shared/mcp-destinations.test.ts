import { expect, it } from "vitest";
import { type McpProjectTarget, mcpProjectPath } from "./mcp-destinations";

const projectId = "0A1B2C3D-0000-0000-0000-000000000001";
const variationId = "0a1b2c3d-0000-7000-0000-000000000002";

it("leads to the item's editor, with the ids as they are", () => {
  expect(mcpProjectPath({ kind: "song", projectId })).toBe(`/songs/${projectId}/editor`);
  expect(mcpProjectPath({ kind: "sound-fx", projectId, variationId })).toBe(
    `/sound-fx/${projectId}/editor?variation=${variationId}`,
  );
});

it.each([
  { kind: "songs" },
  { kind: "constructor" },
  { projectId: `${projectId}/../..` },
  { projectId: [projectId] },
  { variationId: "" },
])("refuses %j", (change) => {
  const target = { kind: "tone", projectId, ...change } as McpProjectTarget;
  expect(() => mcpProjectPath(target)).toThrow("Invalid MCP project destination");
});
