import { codePointLength } from "../../shared/text";

/** A decade or a recording medium, which describes a song and doesn't name it. */
const METADATA =
  /\b(?:(?:19)?[6-9]0s|seventies|nineties|(?:in|on|from|through|of)\s+(?:tape|analog\s+tape|cassette|vinyl))\b/i;

/** The three titles of a reply. Stricter than the application, which would pick the best of them. */
export function titleCandidates(reply: string): string[] {
  const candidates: unknown = JSON.parse(reply)?.titleCandidates;
  if (!Array.isArray(candidates) || candidates.length !== 3 || !candidates.every(hasTitleForm)) {
    throw new Error(`Qwen 4B title evaluation returned invalid candidates: ${reply}`);
  }
  if (candidates.some((title) => METADATA.test(title))) {
    throw new Error(`Qwen 4B title evaluation returned a metadata-style title: ${reply}`);
  }
  return candidates;
}

function hasTitleForm(title: unknown): title is string {
  if (typeof title !== "string") return false;
  const words = title.trim().split(/\s+/).length;
  return words >= 2 && words <= 5 && codePointLength(title) <= 60;
}
