import { isRecord } from "../../shared/guards";

/**
 * RFC 8785. Model installs and MCP requests store digests of it, so it must never change.
 * A sorted copy for `JSON.stringify` wouldn't do: objects put names like "9" first.
 */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (!isRecord(value)) return JSON.stringify(value ?? null);
  const members = Object.keys(value)
    .filter((name) => value[name] !== undefined)
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonicalJson(value[name])}`);
  return `{${members.join(",")}}`;
}
