import { isRecord } from "../../shared/guards";

/** The one object in a text, whatever fence or prose stands around it. */
export function jsonObject(text: string) {
  const value = parsed(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1));
  return isRecord(value) ? value : null;
}

/**
 * One text member of a reply whose JSON may be broken elsewhere. Null unless the brackets balance,
 * every string is whole, and the member stands exactly once at the top level.
 */
export function topLevelJsonStringProperty(text: string, property: string) {
  const open: string[] = [];
  let value: string | null = null;
  for (let at = text.indexOf("{"); at >= 0 && at < text.length; ) {
    const character = text.charAt(at);
    if (character !== '"') {
      if ("{[".includes(character)) open.push(character === "{" ? "}" : "]");
      if ("}]".includes(character) && open.pop() !== character) return null;
      at++;
      continue;
    }
    const token = jsonStringTokenAt(text, at);
    if (!token) return null;
    at = token.end;
    const colon = open.join("") === "}" && token.value === property && matchAt(COLON, text, at);
    if (!colon) continue;
    const member = jsonStringTokenAt(text, at + colon.length);
    if (!member || value !== null) return null;
    ({ value, end: at } = member);
  }
  return open.length === 0 ? value : null;
}

const COLON = /\s*:\s*/y;
const STRING_TOKEN = /"[^"\\]*(?:\\.[^"\\]*)*"/sy;

function jsonStringTokenAt(text: string, start: number) {
  const token = matchAt(STRING_TOKEN, text, start) ?? "";
  const value = parsed(token);
  return typeof value === "string" ? { value, end: start + token.length } : null;
}

function matchAt(sticky: RegExp, text: string, start: number) {
  sticky.lastIndex = start;
  return sticky.exec(text)?.[0];
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}
